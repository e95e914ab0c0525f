/*
 * Starts a small program as real processes and follows its life through signals, exit codes and
 * the log that the processes write. All starts share one `HOME` and one log file, so a later
 * process meets what an earlier one left. `waitFor` polls the log, which keeps each step from
 * starting before the last has taken effect.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { givenDisplay } from "../fixtures/display.ts";

givenDisplay();
let home: string;
beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "program-"));
});
afterAll(async () => {
  // After a failure programs may still run.
  for (const line of await log()) {
    // Lines without a process number give NaN and are skipped.
    const pid = Number(/ by (\d+)/.exec(line)?.[1]);
    if (pid && existsSync(`/proc/${pid}`)) process.kill(pid, "SIGKILL");
  }
  await rm(home, { recursive: true, force: true, maxRetries: 5 });
});

/**
 * Throws while the file doesn't exist yet, which `waitFor` takes as a reason to try again.
 */
const log = async () => (await readFile(join(home, "log"), "utf8")).trim().split("\n");
const waitFor = (line: RegExp) =>
  vi.waitFor(async () => {
    const found = (await log()).findLast((written) => line.test(written));
    expect(found).toBeDefined();
    return found as string;
  });

function start(): ChildProcess {
  const args = [join(import.meta.dirname, "small-program.ts"), join(home, "log")];
  return spawn(process.execPath, args, { stdio: "inherit", env: { ...process.env, HOME: home } });
}
/**
 * Has to be called before the program exits, as a missed event would leave the promise open.
 */
const end = (program: ChildProcess) => new Promise((resolve) => program.once("exit", resolve));

test("one program at a time, which ends when it's ready and can start itself again", async () => {
  const first = start();
  await waitFor(/^visit 1 /);

  // The second process ends by itself with code 0 while the first goes on.
  expect(await end(start())).toBe(0);
  await waitFor(/^second$/);

  // This signal makes the program start again: "ended" and then "visit 2" follow in the log, with
  // no "before quit" between them.
  first.kill("SIGUSR2");
  // What the page stored last is there again, and whoever started the program still has it.
  await waitFor(new RegExp(`^visit 2 .* by ${first.pid}$`));

  first.kill("SIGTERM");
  expect(await end(first)).toBe(0);
  // The process numbers differ between runs and are cut off. After SIGTERM "before quit" comes
  // twice before the one "ended".
  expect((await log()).map((line) => line.replace(/ by .*/, ""))).toEqual([
    "visit 1 at /visits",
    "second",
    "ended",
    "visit 2 at /visits",
    "before quit",
    "before quit",
    "ended",
  ]);
});
