/** What the program keeps from web sites, wherever they are open. */
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { DesktopBridge } from "#bridge/desktop.ts";
import { givenDisplay } from "../fixtures/display.ts";
import { visibleWindow } from "../fixtures/keyboard.ts";
import { standInAgent } from "../fixtures/service.ts";
import { prompt } from "./conversation.ts";
import { type RunningProgram, startProgram } from "./program.ts";

givenDisplay();
/**
 * Chromium refuses to start as root with its sandbox on, which is the usual case in a container.
 * Other users keep the sandbox.
 */
const BROWSER_FLAGS = [
  "--no-first-run",
  ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
];
let program: RunningProgram;
let folder: string;
let site: Server;
/** What the site's pages have found out, by the names under which they were asked for. */
const found = new Map<string, unknown>();

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "strangers-"));
  // Stands before the user's own browser.
  writeFileSync(join(folder, "xdg-open"), `#!/bin/sh\necho "$1" >> "${folder}/opened"\n`);
  // Without the execute bit the search through PATH would pass over this script and could reach
  // the real xdg-open.
  chmodSync(join(folder, "xdg-open"), 0o755);
  // The folder comes first in PATH, so the program hands its links to the script, which adds each
  // address as a line to the file "opened".
  program = await startProgram({ agent: standInAgent(), env: { PATH: `${folder}:${process.env.PATH}` } });
  await prompt(program.page).waitFor();
});
// The optional calls matter when the setup fails half-way or the last test never gets to its
// server: the folder is still removed.
afterAll(async () => {
  await program?.end();
  site?.close();
  rmSync(folder, { recursive: true, force: true });
});

const opened = () => (existsSync(join(folder, "opened")) ? readFileSync(join(folder, "opened"), "utf8") : "");

test("no link of any kind moves the window", async () => {
  const { page } = program;
  // The previous link is removed first so that the id stays unique. The fixed position and high
  // z-index put the new one above the program's own controls, where a click reaches it.
  const link = (attributes: string) =>
    page.evaluate((html) => {
      document.getElementById("test-link")?.remove();
      document.body.insertAdjacentHTML("beforeend", html);
    }, `<a id="test-link" style="position: fixed; z-index: 9999; inset: 0 auto auto 0" ${attributes}>link</a>`);
  const click = (options = {}) => page.click("#test-link", { noWaitAfter: true, ...options });
  // Every attempt has an address of its own, by which its log entry can be told from those of the
  // others.
  const attempts: [url: string, leave: (url: string) => Promise<unknown>][] = [
    ["https://a.test/plain", (url) => link(`href="${url}"`).then(() => click())],
    ["https://a.test/blank", (url) => link(`href="${url}" target="_blank"`).then(() => click())],
    ["https://a.test/middle", (url) => link(`href="${url}"`).then(() => click({ button: "middle" }))],
    ["https://a.test/script", (url) => page.evaluate((address) => void open(address), url)],
    ["mailto:someone@a.test", (url) => link(`href="${url}"`).then(() => click())],
  ];
  const before = page.url();
  for (const [url, leave] of attempts) {
    await leave(url);
    const told = () =>
      program.log().filter((entry) => String(entry.msg).startsWith("nav.") && entry.url === url);
    // Exactly one entry per address is expected, so a link that is handled twice fails here as
    // well as one that goes unnoticed.
    await vi.waitFor(() => expect(told(), url).toHaveLength(1));
    expect(told()[0]?.msg, url).toBe(url.startsWith("https:") ? "nav.external" : "nav.deny");
  }
  expect(page.url()).toBe(before);
  expect(page.context().pages()).toHaveLength(1);
  const web = attempts.map(([url]) => url).filter((url) => url.startsWith("https:"));
  // The comparison is exact: the four https addresses have to arrive once each, and the mailto one
  // must not be among them. Both sides are sorted because the scripts may finish in a different
  // order.
  await vi.waitFor(() => expect(opened().trim().split("\n").sort()).toEqual(web.sort()));
});

test("nor does one that is dragged in from another program", async () => {
  const { page } = program;
  const link =
    "<title>Stranger</title><a href='https://a.test/dragged' style='position: fixed; inset: 0'>drag</a>";
  // The link covers the stranger's whole window, so a press anywhere inside it takes hold of the
  // link.
  const other = spawn(
    "chromium",
    [`--user-data-dir=${folder}/profile`, `--app=data:text/html,${link}`, ...BROWSER_FLAGS],
    { stdio: "ignore" },
  );
  const ended = once(other, "exit");
  const mouse = (...args: string[]) => execFileSync("xdotool", args, { encoding: "utf8" });
  try {
    // The window has this name once its page is there.
    const window = await visibleWindow("--name", "^Stranger$");
    // Size and place are fixed so that the press at 200, 200 falls inside this window of 400 by
    // 300.
    mouse("windowsize", "--sync", window, "400", "300", "windowmove", "--sync", window, "0", "0");
    mouse("windowactivate", "--sync", window, "mousemove", "200", "200", "mousedown", "1");
    let isOver = false;
    // Not awaited, because the mouse has to move on until the event comes. The flag set below lets
    // the loop notice its arrival.
    const arrival = page.evaluate(
      () => new Promise((done) => addEventListener("dragover", () => done(true))),
    );
    arrival.then(() => {
      isOver = true;
    });
    // The pointer moves in small steps, as a drag needs a series of movements to begin and to be
    // noticed. It goes from 210, 205 to at most 1006, 603, and the pauses add up to about four
    // seconds.
    for (let step = 0; !isOver && step < 200; step++) {
      mouse("mousemove", String(210 + step * 4), String(205 + step * 2));
      await page.waitForTimeout(20);
    }
    expect(isOver).toBe(true);
    mouse("mouseup", "1");
    // A navigation caused by the drop would need a moment to begin. Checking at once could pass
    // before it.
    await page.waitForTimeout(500);
  } finally {
    // Releases the button also when a step above has failed. Otherwise it would stay pressed on
    // the display for whatever comes next.
    mouse("mouseup", "1");
    other.kill();
    await ended;
  }
  expect(page.url()).toContain("bundle.orvek-app.localhost");
  // The browser opens a window for the link, which is closed before it shows anything.
  await expect.poll(() => page.context().pages()).toHaveLength(1);
});

test("other sites get nothing, neither inside the window nor in a browser", async () => {
  const { page, workspace } = program;
  writeFileSync(join(workspace, "secret.txt"), "secret");
  const { apiBase, rawBase } = await page.evaluate(() => {
    const { desktop } = globalThis as unknown as { desktop: DesktopBridge };
    return { apiBase: desktop.apiBase, rawBase: desktop.fs.rawBase };
  });
  const file = `${rawBase}?root=${encodeURIComponent(workspace)}&path=secret.txt`;
  // The program's own page must be able to read the file. Without this check, a wrong address
  // would look like a refusal further down.
  expect(await page.evaluate((url) => fetch(url).then((answer) => answer.text()), file)).toBe("secret");

  // Any GET is answered with the same probing page, and each page posts its findings back to its
  // own path. The map therefore ends up with one entry for /embedded and one for /elsewhere.
  site = createServer(async (request, response) => {
    if (request.method === "POST")
      found.set(request.url ?? "", JSON.parse(String(await once(request, "data"))));
    response.setHeader("content-type", "text/html");
    response.end(`<script type="module">
      const read = (url, options) => fetch(url, options).then((answer) => answer.text(), () => "refused");
      const workspace = JSON.stringify({ name: "planted", path: "/" });
      await read("${apiBase}/api/workspaces", { method: "POST", mode: "no-cors", body: workspace });
      const found = [typeof desktop, await read("${file}"), await read("${apiBase}/api/workspaces")];
      await fetch(location.pathname, { method: "POST", body: JSON.stringify(found) });
    </script>`);
  });
  await once(site.listen(0, "127.0.0.1"), "listening");
  const address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
  // The same page is tried in a frame inside the window, where a bridge might leak in, and then in
  // an ordinary browser.
  await page.evaluate((src) => {
    document.body.append(Object.assign(document.createElement("iframe"), { src }));
  }, `${address}/embedded`);
  const browser = await chromium.launch({ executablePath: "/usr/bin/chromium", args: BROWSER_FLAGS });
  await (await browser.newPage()).goto(`${address}/elsewhere`);
  await vi.waitFor(() => expect(found.size).toBe(2));
  await browser.close();

  // In order: no desktop object in the page, no file content, no list of workspaces. A fetch that
  // rejects is reported as "refused", so any readable answer would show up here instead.
  expect([...found.values()]).toEqual(Array(2).fill(["undefined", "refused", "refused"]));
  const workspaces = await page.evaluate(
    (url) => fetch(url).then((answer) => answer.text()),
    `${apiBase}/api/workspaces`,
  );
  // A no-cors request hides its answer from the sender but may still reach the service. Only the
  // list itself tells whether the workspace was planted.
  expect(workspaces).not.toContain("planted");
});
