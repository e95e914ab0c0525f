/*
 * Builds a program around the real browser shell for one test file and takes it down at the end.
 * Calling `givenProgram` registers the hooks and returns an object that is filled in later:
 * `shell` is there only once `beforeAll` has run. Tests put their pages into `pages`, open a
 * window with `open` and get a Playwright page for it from `user`, which drives the same browser
 * over its debugging port.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll } from "vitest";
import { createChromiumShell } from "#shell/chromium.ts";
import type { DesktopShell, ShellSettings, ShellWindow, WindowOptions } from "#shell/port.ts";
import { givenDisplay } from "../fixtures/display.ts";

/**
 * With port 0 the browser picks a free one and writes it to a file in its profile, where `user`
 * finds it.
 */
export const settings: ShellSettings = {
  name: "Test Program",
  id: "test-program",
  version: "1.2.3",
  packaged: false,
  folders: { resources: "/nowhere", executable: "/nowhere" },
  scriptRuntime: { path: process.execPath, switchVariable: "AS_SCRIPT" },
  relaunchCommand: { path: process.execPath, args: [] },
  debuggingPort: 0,
};

export interface TestProgram {
  shell: DesktopShell;
  /** What the program serves, by path. */
  pages: Record<string, string>;
  open(url: string, options?: Partial<WindowOptions>): Promise<ShellWindow>;
  /** The user at a window: clicks and keys as real ones. */
  user(window: ShellWindow): Promise<Page>;
  picture(path: string): Promise<void>;
}

/** A small program with pages of its own on a real browser and screen, for the tests of one file. */
export function givenProgram(): TestProgram {
  const display = givenDisplay();
  let home: string;
  let driver: Browser | undefined;
  const program = { pages: {}, picture: display.picture } as TestProgram;

  beforeAll(async () => {
    home = await mkdtemp(join(tmpdir(), "shell-"));
    // Set before the shell is created, because `user` looks for the profile in `.config` below
    // this folder. A value in `XDG_CONFIG_HOME` could lead it elsewhere.
    process.env.HOME = home;
    delete process.env.XDG_CONFIG_HOME;
    const shell = createChromiumShell(settings);
    program.shell = shell;
    shell.schemes.register([
      { scheme: "test-app", streaming: false },
      { scheme: "test-files", streaming: true },
    ]);
    // Pages are looked up at each request, so tests can add them after the start. An unknown path
    // gives an empty page with status 200.
    shell.schemes.handle("test-app", async ({ url }) => ({
      status: 200,
      headers: { "content-type": "text/html; charset=utf-8" },
      body: program.pages[new URL(url).pathname] ?? "",
    }));
    await shell.app.start();
  });

  program.open = async (url, options) => {
    const window = await program.shell.windows.create({
      width: 1200,
      height: 800,
      title: "Test",
      backgroundColor: "#ffffff",
      preload: "",
      pageArguments: [],
      ...options,
    });
    // The listener is in place before the load begins; otherwise a fast page could finish unheard
    // and `open` would hang.
    const loaded = new Promise<void>((resolve) => window.onLoadFinished(resolve));
    await window.load(url);
    await loaded;
    return window;
  };

  program.user = async (window) => {
    const port = await readFile(
      join(home, ".config/test-program/browser/profile/DevToolsActivePort"),
      "utf8",
    );
    // The first line of the file is the port. The connection is made at the first call and kept
    // for later ones.
    driver ??= await chromium.connectOverCDP(`http://127.0.0.1:${port.split("\n")[0]}`);
    // Windows and browser pages are matched by address alone, so of two windows at the same
    // address the first page found is returned.
    const address = program.shell.schemes.browserUrl(window.url());
    const page = driver
      .contexts()[0]
      ?.pages()
      .find((page) => page.url() === address);
    if (!page) throw new Error(`No page at ${address}`);
    return page;
  };

  afterAll(async () => {
    // The driver leaves before its windows close, and the folder goes last. Removal is retried, as
    // files in it may still be in use for a moment.
    await driver?.close();
    for (const window of program.shell.windows.all()) await window.close();
    await rm(home, { recursive: true, force: true, maxRetries: 5 });
  });
  return program;
}
