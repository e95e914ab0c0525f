/** The pages in a browser, with the real service behind them: a user's window without the desktop around it. */
import { join } from "node:path";
import { type Browser, type BrowserContextOptions, chromium, type Page } from "playwright-core";
import { build, preview } from "vite";
import { findBrowser } from "#shell/chromium/find-browser.ts";
import { PAGES } from "../../scripts/build.ts";
import { letPagesReachFiles } from "../fixtures/page-files.ts";
import { type ServiceOptions, scratchFolder, startService, type TestService } from "../fixtures/service.ts";

export interface Pages {
  service: TestService;
  /** What the desktop's folder dialog answers; null means that the user has cancelled. */
  chooseFolder(path: string | null): void;
  /** A new window at the route, as a user without any saved choice finds it. */
  open(route?: string, options?: BrowserContextOptions): Promise<Page>;
  /** Ends the service and starts it again at the same address. */
  stopService(): Promise<void>;
  restartService(): Promise<void>;
  close(): Promise<void>;
}

interface PagesOptions extends Pick<ServiceOptions, "agents" | "env"> {
  home: string;
  /** Gives the pages the files of the disk, as the desktop does. */
  files?: boolean;
  /** A module with other records of plug-ins than the program's; the pages are built anew for it. */
  pluginScreens?: string;
}

export async function openPages({
  home,
  agents,
  env: more,
  files = false,
  pluginScreens,
}: PagesOptions): Promise<Pages> {
  const server = await preview({
    configFile: false,
    logLevel: "error",
    build: { outDir: pluginScreens ? await buildPagesWith(pluginScreens) : PAGES },
    preview: { port: 0, host: "127.0.0.1" },
  });
  const address = server.resolvedUrls?.local[0] ?? "";
  const env = { ...more, ORVEK_DEV_SERVER_URL: address };
  const browser = await launchBrowser();
  let service = await startService({ home, env, agents });
  let folder: string | null = null;

  return {
    get service() {
      return service;
    },
    chooseFolder(path) {
      folder = path;
    },
    async open(route = "/", options = {}) {
      const context = await browser.newContext({ viewport: { width: 1440, height: 900 }, ...options });
      await context.exposeFunction("chooseFolder", () => folder);
      await context.addInitScript((apiBase) => {
        const host = globalThis as unknown as {
          chooseFolder: () => Promise<string | null>;
          desktopFiles?: unknown;
        };
        const desktop = {
          apiBase,
          selectDirectory: () => host.chooseFolder(),
          get fs() {
            return host.desktopFiles;
          },
        };
        Object.assign(globalThis, { desktop });
      }, service.origin);
      if (files) await letPagesReachFiles(context);
      const page = await context.newPage();
      await page.goto(`${address}#${route}`);
      await page.getByRole("main").waitFor();
      return page;
    },
    async stopService() {
      await service.stop();
    },
    async restartService() {
      service = await startService({ home, env, agents, port: service.port });
    },
    async close() {
      await browser.close();
      await service.stop();
      await server.close();
    },
  };
}

async function buildPagesWith(pluginScreens: string): Promise<string> {
  const outDir = scratchFolder();
  await build({
    configFile: join(import.meta.dirname, "..", "..", "vite.config.ts"),
    logLevel: "error",
    build: { outDir, emptyOutDir: true, minify: false },
    plugins: [
      {
        name: "plugin-screens",
        enforce: "pre",
        resolveId: (id) => (id.endsWith("/plugin-screens.ts") ? pluginScreens : null),
      },
    ],
  });
  return outDir;
}

function launchBrowser(): Promise<Browser> {
  return chromium.launch({
    executablePath: findBrowser({ name: "The test" }),
    args: [
      "--no-sandbox",
      // The program's own window runs without the first one too. The second would start a process more for each page.
      "--disable-features=LocalNetworkAccessChecks,SpareRendererForSitePerProcess",
    ],
  });
}
