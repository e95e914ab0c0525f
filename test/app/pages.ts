/** The pages in a browser, with the real service behind them: a user's window without the desktop around it. */
import { type Browser, type BrowserContextOptions, chromium, type Page } from "playwright-core";
import { preview } from "vite";
import { findBrowser } from "#shell/chromium/find-browser.ts";
import { PAGES } from "../../scripts/build.ts";
import { type ServiceOptions, startService, type TestService } from "../fixtures/service.ts";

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

export async function openPages({
  home,
  agents,
  env: more,
}: Pick<ServiceOptions, "agents" | "env"> & { home: string }): Promise<Pages> {
  const server = await preview({
    configFile: false,
    logLevel: "error",
    build: { outDir: PAGES },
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
        const { chooseFolder } = globalThis as unknown as { chooseFolder: () => Promise<string | null> };
        Object.assign(globalThis, { desktop: { apiBase, selectDirectory: () => chooseFolder() } });
      }, service.origin);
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

function launchBrowser(): Promise<Browser> {
  return chromium.launch({
    executablePath: findBrowser({ name: "The test" }),
    // The program's own window runs with the second one too.
    args: ["--no-sandbox", "--disable-features=LocalNetworkAccessChecks"],
  });
}
