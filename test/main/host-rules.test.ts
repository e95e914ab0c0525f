/*
 * Checks small rules of the desktop host, most of them by tables of input and expected answer:
 * which addresses a page may open, which file an app address means, which port and proxy
 * exceptions apply, and what a log may hold. Most of them are plain functions that are called
 * directly. The last test instead works on a temporary folder and depends on the order of its
 * writes.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";

await vi.hoisted(() => import("../fixtures/scratch-home.ts"));

import { normalizeFields } from "../../src/main/log/bounded-fields.ts";
import { RollingFile } from "../../src/main/log/rolling-file.ts";
import { ensureLoopbackBypassesProxy, resolveRequestedPort } from "../../src/main/service/address.ts";
import { resolveBundleFile } from "../../src/main/window/app-protocol.ts";
import { isAllowedNavigation, isSafeExternalUrl } from "../../src/main/window/navigation.ts";

test("a top-level page may only stay with the program", () => {
  const development = "http://localhost:5173/";
  // Both scheme and host have to match for the app's own pages, and for development the port too:
  // 5174 is refused where 5173 is allowed. Text that can't be parsed is refused and does not
  // throw.
  const table: [address: string, developmentOrigin: string | undefined, allowed: boolean][] = [
    ["orvek-app://bundle/index.html#/x", undefined, true],
    ["orvek-app://other/index.html", undefined, false],
    ["https://example.org/", undefined, false],
    ["http://localhost:5173/a", development, true],
    ["http://localhost:5174/a", development, false],
    ["file:///etc/passwd", undefined, false],
    ["no address", development, false],
  ];
  for (const [address, origin, allowed] of table) {
    expect(isAllowedNavigation(address, origin), address).toBe(allowed);
  }
  expect(["https://a.b", "mailto:a@b", "file:///x", "javascript:1"].map(isSafeExternalUrl)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

test("the app's addresses never lead out of its folder", () => {
  // The encoded slashes keep `%2e%2e%2f%2e%2e%2fetc` a single segment, which URL parsing leaves
  // alone; only decoding turns it into a path out of `/pages`. A broken escape such as `%A` gives
  // undefined instead of an exception.
  const table: [address: string, file: string | undefined][] = [
    ["orvek-app://bundle", "/pages/index.html"],
    ["orvek-app://bundle/", "/pages/index.html"],
    ["orvek-app://bundle/assets/a%20b.js?x#y", "/pages/assets/a b.js"],
    ["orvek-app://bundle/%2e%2e%2f%2e%2e%2fetc/passwd", undefined],
    ["orvek-app://bundle/%E0%A4%A", undefined],
    ["orvek-app://w/index.html", undefined],
  ];
  for (const [address, file] of table) expect(resolveBundleFile(address, "/pages"), address).toBe(file);
});

test("only a whole positive number asks for a port", () => {
  const asked = ["8080", "0", "-1", "1.5", "abc", "", undefined];
  // Port 0 asks the system for a free port, so bad input leads there and not to an error.
  expect(asked.map((port) => resolveRequestedPort({ ORVEK_SERVER_PORT: port }, true))).toEqual([
    8080, 0, 0, 0, 0, 0, 0,
  ]);
});

test("loopback addresses join the user's proxy exceptions once", () => {
  const env: NodeJS.ProcessEnv = { NO_PROXY: "10.0.0.1, , localhost" };
  ensureLoopbackBypassesProxy(env);
  ensureLoopbackBypassesProxy(env);
  // The blank entry is dropped, and `localhost` is not repeated. The second call changes nothing,
  // so the function may run more than once. The lower-case variable is created although the user
  // had not set it.
  expect(env).toEqual({ NO_PROXY: "10.0.0.1,localhost,127.0.0.1,::1", no_proxy: "127.0.0.1,localhost,::1" });
});

test("a log entry keeps its own members and stays small", () => {
  const deep = { a: { b: { c: { d: { e: 1 } } } } };
  const fields = normalizeFields({
    time: "noon",
    text: "x".repeat(5000),
    list: Array.from({ length: 60 }, (_, index) => index),
    wide: Object.fromEntries(Array.from({ length: 100 }, (_, index) => [`k${index}`, index])),
    deep,
    big: 12n,
  });
  // `time` is reserved for the entry itself, so the caller's value moves to another name.
  expect(fields.field_time).toBe("noon");
  expect(fields.text).toBe(`${"x".repeat(4000)}…[truncated 1000 chars]`);
  // Of 60 items 50 are kept, and the note follows as one more element.
  expect((fields.list as unknown[]).at(-1)).toBe("[truncated 10 items]");
  // Of 100 keys 80 are kept, and the count of the rest becomes a key of its own.
  expect(fields.wide).toHaveProperty("__truncatedKeys", 20);
  expect(fields.deep).toEqual({ a: { b: { c: { d: "[max-depth]" } } } });
  // `JSON.stringify` throws on a bigint, so it has to become text before it is written.
  expect(fields.big).toBe("12");
});

test("a full log is followed by the next, and only one older stays", () => {
  const folder = mkdtempSync(join(tmpdir(), "log-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const number of [1, 2, 3]) writeFileSync(join(folder, `desktop.${number}.log`), `old ${number}\n`);
  // Takes up the highest number found, here 3.
  const log = new RollingFile(folder, "desktop");
  // This fills file 3 without opening a fourth, and file 1 is deleted. The next append finds file
  // 3 full, opens number 4 and removes number 2.
  log.append("x".repeat(5 * 1024 * 1024));
  expect(readdirSync(folder).sort()).toEqual(["desktop.2.log", "desktop.3.log"]);
  log.append("next\n");
  expect(readdirSync(folder).sort()).toEqual(["desktop.3.log", "desktop.4.log"]);
  expect(readFileSync(join(folder, "desktop.4.log"), "utf8")).toBe("next\n");
});
