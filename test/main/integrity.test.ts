/*
 * Checks that packaged resources match the manifest written for them. Before each test a small
 * resource folder is filled and its manifest made by the real build script; a test then damages a
 * file, the manifest or the options and expects a certain refusal. `write` and `verify` work on
 * the folder of the current test through shared variables. The last two tests look at the parser
 * and at the choice of listed files on their own.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { writeIntegrityManifest } from "../../scripts/integrity-manifest.ts";
import { parseIntegrityManifest } from "../../src/main/integrity/manifest.ts";
import { collectScopePaths } from "../../src/main/integrity/scope-files.ts";
import { type IntegrityCheck, verifyResourceIntegrity } from "../../src/main/integrity/verify.ts";

let resourceRoot: string;
let manifestPath: string;
const events: string[] = [];

beforeEach(async () => {
  resourceRoot = mkdtempSync(join(tmpdir(), "resources-"));
  manifestPath = join(resourceRoot, "manifest.json");
  // The array is shared by all tests, so old events would otherwise hide a missing one.
  events.length = 0;
  write("server/index.js", "serve()");
  // An empty file belongs to the set like any other.
  write("server/documents/a b.md", "");
  write("runtime-deps/agent", "agent");
  write("native/engine.node", "engine");
  // Has to come after the writes, since the manifest describes the files present at this moment.
  await writeIntegrityManifest(resourceRoot, manifestPath);
});
afterEach(() => rmSync(resourceRoot, { recursive: true }));

function write(path: string, content: string | Buffer): void {
  const file = join(resourceRoot, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
}

const verify = (options: Partial<IntegrityCheck> = {}) =>
  verifyResourceIntegrity({
    resourceRoot,
    manifestPath,
    appExecutable: "/program",
    onTiming: (event) => events.push(event),
    ...options,
  });

test("what the build has made passes", async () => {
  await verify();
  expect(events.at(-1)).toBe("resources.integrity.verify.done");
});

// `serve(!` is as long as `serve()`, so only the hash can tell them apart, while `engine!` is
// already caught by its size. Extra and missing files both fail the comparison of sets, and a link
// is refused even though its target is listed.
test.each<[what: string, damage: () => void, message: string]>([
  ["one other byte", () => write("server/index.js", "serve(!"), "hash mismatch: server/index.js"],
  ["one more byte", () => write("native/engine.node", "engine!"), "size mismatch: native/engine.node"],
  ["a file too many", () => write("runtime-deps/other", ""), "file set mismatch"],
  ["a missing file", () => rmSync(join(resourceRoot, "runtime-deps/agent")), "file set mismatch"],
  [
    "a link, even to a listed file",
    () => symlinkSync("agent", join(resourceRoot, "runtime-deps/link")),
    "symbolic link in resource integrity scope",
  ],
])("%s is refused, and named", async (_what, damage, message) => {
  damage();
  await expect(verify()).rejects.toThrow(message);
});

// The manifest carries the platform it was made on, so the expected text holds when the tests run
// on Linux.
test("a package for another system is refused", async () => {
  await expect(verify({ platform: "darwin" })).rejects.toThrow("platform mismatch: linux != darwin");
});

test("where the system's signature covers everything, nothing is read", async () => {
  const manifest = { ...JSON.parse(readFileSync(manifestPath, "utf8")), nativeTrust: "codesign" };
  writeFileSync(manifestPath, JSON.stringify(manifest));
  // The new content differs in size from the manifest's entry, yet the error below is the
  // verifier's: it is asked before this file is compared.
  write("server/index.js", "signed anew");
  const nativeTrustVerifier = vi.fn().mockRejectedValue(new Error("not signed"));
  await expect(verify({ nativeTrustVerifier })).rejects.toThrow("not signed");
  expect(nativeTrustVerifier).toHaveBeenCalledWith("codesign", "/program", resourceRoot, false);
});

// Each row replaces some members of a valid manifest, so one rule is broken at a time. A path must
// have a single spelling, relative and with forward slashes, and a digest must be in lower case;
// otherwise one file could be listed under two names.
test("a manifest that breaks a rule is no manifest", () => {
  const good = JSON.parse(readFileSync(manifestPath, "utf8"));
  const [first] = good.entries;
  const invalid = "invalid resource integrity manifest";
  const table: [change: object, message: string][] = [
    [{ schemaVersion: 3 }, invalid],
    [{ entries: [] }, invalid],
    ...["server/../x", "/server/x", "server\\x", "./server/x"].map((path): [object, string] => [
      { entries: [{ ...first, path }] },
      invalid,
    ]),
    [{ entries: [{ ...first, sha256: first.sha256.toUpperCase() }] }, invalid],
    [{ entries: [first, first] }, "duplicate resource integrity path"],
    [{ scopes: [...good.scopes, good.scopes[0]] }, "duplicate resource integrity scope"],
    [{ entries: [{ ...first, path: "elsewhere/x" }] }, "unscoped resource integrity path: elsewhere/x"],
  ];
  for (const [change, message] of table) {
    expect(() => parseIntegrityManifest(JSON.stringify({ ...good, ...change }))).toThrow(message);
  }
});

test("programs that the system itself vouches for need no digest", async () => {
  write("runtime-deps/program", Buffer.from("7f454c4602", "hex"));
  write("runtime-deps/library", Buffer.from("cffaedfe07", "hex"));
  write("runtime-deps/tool.exe", "MZ");
  // Lists the files that still need a digest under a given filter and platform.
  const listed = (filter: "non-platform-native" | "non-authenticode-signed", platform: "linux" | "win32") =>
    collectScopePaths(resourceRoot, { path: "runtime-deps", filter }, platform);
  const [agent, library, program, tool] = ["agent", "library", "program", "tool.exe"].map(
    (name) => `runtime-deps/${name}`,
  );
  // The platform decides what is left out: `program` on Linux, `tool.exe` on Windows. `agent` is
  // plain text and `library` belongs to neither system, so both stay listed. The first two files
  // have no extension, so their leading bytes must decide.
  expect(await listed("non-platform-native", "linux")).toEqual([agent, library, tool]);
  expect(await listed("non-platform-native", "win32")).toEqual([agent, library, program]);
  expect(await listed("non-authenticode-signed", "win32")).toEqual([agent, library, program]);
});
