/*
 * Runs the whole start of the program against a fake shell and a fake service, then follows what
 * happens up to its end. The shell and the service write into one list, shell.done, so the tests
 * can check the order of steps across both. The promises started and stopped hold the service at a
 * chosen point until a test settles them. The later tests use the running program to try its log
 * channel and its file protocol.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setImmediate as settled } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";

/**
 * The home folder is needed further down to find the log file, and the fixture has to run before
 * the modules under test are loaded.
 */
const { home } = await vi.hoisted(() => import("../fixtures/scratch-home.ts"));

import { IpcChannels } from "../../src/bridge/channels.ts";
import { initializeApp } from "../../src/main/app.ts";
import { installQuitHandling } from "../../src/main/quit.ts";
import { createFakeShell, type FakeShell } from "../fixtures/fake-shell.ts";

const ORIGIN = "http://127.0.0.1:4000";

let shell: FakeShell;
/** The service that the host believes to have: its start and its end come when the test says so. */
let started: PromiseWithResolvers<string>;
let stopped: PromiseWithResolvers<void>;

/**
 * Returns as soon as the service has been asked to start, not when it is up. From then on
 * shell.done begins with "window" and "service", which is why the tests below cut off two entries.
 */
async function start(options?: { packaged: boolean }): Promise<void> {
  shell = createFakeShell(options);
  const service = {
    reserveApiBase: async () => ORIGIN,
    ensureServer() {
      shell.done.push("service");
      return started.promise;
    },
    keepVersion: () => undefined,
    stopServer() {
      shell.done.push("stop");
      return stopped.promise;
    },
  };
  // The quit handling gets the same stopServer as the service, so a quit and a failed start are
  // both seen as "stop" in the list.
  await initializeApp(shell, service, installQuitHandling(shell, service.stopServer));
  await vi.waitFor(() => expect(shell.done).toContain("service"));
}

beforeEach(() => {
  // A promise settles once, so each test needs new ones. They must exist before start() runs,
  // because the fake service hands them out.
  started = Promise.withResolvers();
  stopped = Promise.withResolvers();
});

test("the window opens first, and its page hears when the service is there", async () => {
  await start();
  expect(shell.done).toEqual(["window", "service"]);
  const ready = shell.call(IpcChannels.ServerReady).then(() => "ready");
  // settled() resolves to undefined after one turn of the event loop. If it wins the race, the
  // page's call is still waiting for the service.
  expect(await Promise.race([ready, settled()])).toBe(undefined);
  started.resolve(ORIGIN);
  expect(await ready).toBe("ready");
});

test.each<[what: string, fail: () => void, cause: string]>([
  ["fails", () => started.reject(new Error("no database")), "no database"],
  [
    "answers elsewhere",
    () => started.resolve("http://127.0.0.1:5"),
    `server origin drifted from the reserved apiBase: http://127.0.0.1:5 != ${ORIGIN}`,
  ],
])("a service that %s ends the program with the reason", async (_what, fail, cause) => {
  await start();
  const ready = shell.call(IpcChannels.ServerReady);
  fail();
  // The reason reaches the waiting page as a rejection as well as the user as a message box.
  await expect(ready).rejects.toThrow(cause);
  await settled();
  const box = `Zodivu: Failed to start the background service.\n\n${cause}`;
  // The quit is held while stopServer is pending, and goes through once stopped resolves.
  expect(shell.done.slice(2)).toEqual([box, "stop", "quit held"]);
  stopped.resolve();
  await settled();
  expect(shell.done.at(-1)).toBe("quit");
});

test("closing the window while the service starts is no failure, however often it is asked for", async () => {
  await start();
  // Closing the window already begins the quit, and the explicit quit is the second request. Both
  // are held, but the service is told to stop just once, and its failed start shows no box.
  await shell.windows.all()[0]?.close();
  shell.app.quit();
  started.reject(new Error("server exited before listening (code null)"));
  await settled();
  expect(shell.done.slice(2)).toEqual(["stop", "quit held", "quit held"]);
  // What can't be stopped doesn't keep the program from ending.
  stopped.reject(new Error("no such process"));
  await settled();
  expect(shell.done.at(-1)).toBe("quit");
});

test.each([
  { packaged: true, end: ["stop", "relaunch", "exit 0"] },
  { packaged: false, end: ["stop", "exit 0"] },
])("a restart by the user stops the service first (packaged: $packaged)", async ({ packaged, end }) => {
  await start({ packaged });
  // Not awaited, since the restart can't go on until the test resolves stopped.
  shell.call(IpcChannels.RelaunchApp);
  await settled();
  expect(shell.done.slice(2)).toEqual(["stop"]);
  stopped.resolve();
  await settled();
  expect(shell.done.slice(2)).toEqual(end);
});

test("what pages log is marked as theirs, under a name that can be searched", async () => {
  await start();
  await shell.call(IpcChannels.DesktopLog, {
    event: ` ${"x".repeat(130)}`,
    fields: { text: "y".repeat(5000) },
  });
  await shell.call(IpcChannels.DesktopLog, { event: "  " });
  // The log is read from disk, so this covers the path from the page's call to the written line.
  // The last two lines belong to the two calls above.
  const lines = readFileSync(join(home, ".orvek", "logs", "desktop.1.log"), "utf8")
    .trim()
    .split("\n");
  // The first event has a space and 130 letters: the space is trimmed and 120 letters are kept. Of
  // the 5000 letters in the text field 4000 stay, and the mark tells that 1000 were cut. An event
  // of mere blanks gets the name renderer.log.
  const [long, nameless] = lines.slice(-2).map((line) => JSON.parse(line));
  expect(long).toMatchObject({ msg: "x".repeat(120), source: "renderer", level: 30, mainPid: process.pid });
  expect(long.text).toBe(`${"y".repeat(4000)}…[truncated 1000 chars]`);
  expect(nameless).toMatchObject({ msg: "renderer.log", source: "renderer" });
});

test("pages get files of the folder they name, and nothing above it", async () => {
  await start();
  const root = join(home, "a b.c");
  mkdirSync(join(root, "sub"), { recursive: true });
  writeFileSync(join(root, "Café 1.PNG"), "");
  writeFileSync(join(root, "plain"), "");
  // Both parts are encoded, so that blanks, dots and slashes in them arrive as part of the value
  // and not of the address.
  const ask = (path: string, folder = root) =>
    shell.fetch(`orvek-fs://w/?root=${encodeURIComponent(folder)}&path=${encodeURIComponent(path)}`);

  // The fake shell's answer carries the path of the file as its body. The upper-case ending still
  // gives image/png, and the name in the header is percent-encoded as UTF-8, so é becomes %C3%A9.
  expect(await ask("Café 1.PNG")).toMatchObject({
    status: 200,
    body: join(root, "Café 1.PNG"),
    headers: {
      "content-type": "image/png",
      "content-disposition": "inline; filename*=UTF-8''Caf%C3%A9%201.PNG",
    },
  });
  expect((await ask("plain"))?.headers["content-type"]).toBe("application/octet-stream");
  // Each kind of refusal has a status of its own: a path that climbs out of the root, an empty
  // root, a file that doesn't exist, and a folder in place of a file.
  const refused: [path: string, folder: string, status: number, body: string][] = [
    ["../../etc/passwd", root, 403, "Forbidden"],
    ["plain", "", 400, "Bad Request"],
    ["missing", root, 404, "Not Found"],
    ["sub", root, 422, "Not a file"],
  ];
  for (const [path, folder, status, body] of refused) {
    expect(await ask(path, folder), path).toMatchObject({ status, body });
  }
});
