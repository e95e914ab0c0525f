/*
 * Runs a copy of the built program from another folder, to check that it finds its own files,
 * follows its link to a new version, and refuses to start the service when a file has changed. The
 * tests share that copy, so whatever one of them changes in it is put back when it finishes. What
 * happened is read from the program's log and its processes, since a refused start has no page to
 * ask.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import type { DesktopBridge } from "#bridge/desktop.ts";
import { PROGRAM_DIR, VERSION } from "../../scripts/build.ts";
import { givenDisplay } from "../fixtures/display.ts";
import { standInAgent } from "../fixtures/service.ts";
import { prompt } from "./conversation.ts";
import { COMMANDS, processesOf } from "./processes.ts";
import { startProgram } from "./program.ts";

givenDisplay();
/** Beside the built program, since only there its files can be shared instead of copied. */
const moved = `${PROGRAM_DIR} moved ${process.pid}`;
const start = async () => {
  const program = await startProgram({ program: join(moved, "zodivu"), agent: standInAgent() });
  onTestFinished(program.end);
  return program;
};
// Makes hard links, so the copy is quick but shares its contents with the original. Writing into
// one of its files in place would change both.
beforeAll(() => execFileSync("cp", ["-al", PROGRAM_DIR, moved]));
afterAll(() => rmSync(moved, { recursive: true, force: true }));

/** Changes one byte, and gives back what was there. */
function damage(path: string): () => void {
  const file = join(moved, VERSION, "resources", path);
  const content = readFileSync(file);
  const replace = (bytes: Buffer) => {
    // The file itself belongs to the other program as well.
    rmSync(file);
    // The new file doesn't inherit the old one's mode, and some of the damaged files have to be
    // executable.
    writeFileSync(file, bytes, { mode: 0o755 });
  };
  const changed = Buffer.from(content);
  // Flipping the lowest bit always gives another value and keeps the length, for example 65
  // becomes 64. Only the content tells the two files apart.
  changed[100] = (changed[100] ?? 0) ^ 1;
  replace(changed);
  return () => replace(content);
}

test("the program runs wherever its folder is moved", async () => {
  const { page, log } = await start();
  await prompt(page).waitFor();
  expect(log().find(({ msg }) => msg === "server.spawn")?.serverEntry).toBe(
    join(moved, VERSION, "resources/server/index.js"),
  );
});

test("a restart starts the version that the program's link has come to name", async () => {
  const [link, next] = [join(moved, "zodivu"), join(moved, "99.0.0")];
  const { page, log, nextPage } = await start();
  await prompt(page).waitFor();
  execFileSync("cp", ["-al", join(moved, VERSION), next]);
  // The target is relative to the link's own folder. With -f and -n the link itself is replaced.
  execFileSync("ln", ["-sfn", "99.0.0/zodivu", link]);
  // The later tests start through the same link, so it has to name the built version again.
  onTestFinished(() => void execFileSync("ln", ["-sfn", `${VERSION}/zodivu`, link]));
  // The program quits during this call, so its answer may never come and a rejection is expected.
  page
    .evaluate(() => (globalThis as unknown as { desktop: DesktopBridge }).desktop.relaunchApp())
    .catch(() => undefined);
  const entries = () => log().flatMap(({ msg, serverEntry }) => (msg === "server.spawn" ? serverEntry : []));
  // The log holds both starts in order: first the old version's service, then the new one's.
  await expect
    .poll(entries)
    .toEqual([VERSION, "99.0.0"].map((version) => join(moved, version, "resources/server/index.js")));
  await prompt(await nextPage()).waitFor();
});

test.each(["server/index.js", "runtime-deps/codex-acp", "native/better_sqlite3.node"])(
  "with one other byte in %s no service is started, and the user reads why",
  async (path) => {
    onTestFinished(damage(path));
    const { home, log } = await start();
    // The message is a separate process and not a page, so it is looked for among the processes
    // until it appears, and its text is read from the command line.
    const box = await vi.waitFor(() => {
      const found = processesOf(home).find(({ command }) => command.includes("zenity --error"));
      expect(found).toBeDefined();
      return found;
    });
    const cause = `resource integrity hash mismatch: ${path}`;
    expect(box?.command).toContain(`Failed to start the background service.\n\n${cause}`);
    // Neither the log nor the process list may show a service, which covers both an announced
    // start and one that was not logged.
    expect(log().some(({ msg }) => msg === "server.spawn")).toBe(false);
    expect(processesOf(home).some(({ command }) => COMMANDS.service.test(command))).toBe(false);
  },
);
