/*
 * Builds the gallery page into a temporary folder, serves it locally and opens it in one browser
 * page that the visits share. The caller has to call `close`, or the browser, the server and the
 * folder stay behind.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { chromium, type Page } from "playwright-core";
import { build, preview } from "vite";
import { findBrowser } from "#shell/chromium/find-browser.ts";

/** The page with every control, in a real browser. A visit loads it anew: that costs half as much as another page. */
export async function openGallery(): Promise<{
  visit: (query?: string) => Promise<Page>;
  close: () => Promise<void>;
}> {
  const outDir = await mkdtemp(join(tmpdir(), "gallery-"));
  const shared = { configFile: "vite.config.ts", logLevel: "error" } as const;
  await build({
    ...shared,
    build: {
      outDir,
      emptyOutDir: true,
      minify: false,
      rolldownOptions: { input: resolve("src/app/controls.html") },
    },
  });
  // Port 0 lets the system choose a free one, which is why `visit` asks the server for its
  // address.
  const server = await preview({ ...shared, build: { outDir }, preview: { port: 0, host: "127.0.0.1" } });
  const browser = await chromium.launch({
    executablePath: findBrowser({ name: "The gallery" }),
    args: ["--no-sandbox"],
  });
  const page = await browser.newPage({ viewport: { width: 1440, height: 1800 } });
  return {
    async visit(query = "") {
      // The pointer outlives a load, and would otherwise hover over whatever appears beneath it.
      await page.mouse.move(0, 0);
      await page.goto(`${server.resolvedUrls?.local[0]}controls.html${query}`);
      await page.getByRole("main").waitFor();
      return page;
    },
    async close() {
      // The folder goes last, since the server reads from it.
      await browser.close();
      await server.close();
      await rm(outDir, { recursive: true });
    },
  };
}
