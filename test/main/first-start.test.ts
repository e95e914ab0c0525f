/** What the launcher does with an update, on program folders whose versions are scripts of a few words. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import {
  chmodSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { openProgramFolder } from "../../src/main/updater/program-folder.ts";

const LAUNCHER = join(import.meta.dirname, "..", "..", "scripts", "launcher.sh");
/**
 * What a fake version runs to report that it is up: it renames the link `trying` over `zodivu` in
 * one step. On a later launch there is no such link, and the error is discarded.
 */
const COMES_UP = 'mv -T "$program/trying" "$program/zodivu" 2>/dev/null';

/** A program whose version 1.0.0 has loaded 2.0.0. */
function makeProgram(newVersion: string) {
  // The space in the name makes any unquoted path in the launcher fail.
  const folder = mkdtempSync(join(tmpdir(), "program "));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // Each version gets the real launcher as `zodivu` and a shell script in place of `node`.
  const makeVersion = (version: string, script: string) => {
    const place = join(folder, version);
    mkdirSync(place);
    copyFileSync(LAUNCHER, join(place, "zodivu"));
    // Goes four levels up from the first argument, so `2.0.0/a/b/c.js` leads to the folder that
    // holds the versions.
    const text = `#!/bin/sh\nprogram=$(dirname "$(dirname "$1")"); program=$(dirname "$(dirname "$program")")\n`;
    // Every start leaves a line with the version and the second argument, which shows both who ran
    // and that the user's arguments arrive.
    writeFileSync(join(place, "node"), `${text}echo "${version} $2" >> "$program/started"\n${script}\n`);
    for (const program of ["zodivu", "node"]) chmodSync(join(place, program), 0o755);
  };
  makeVersion("1.0.0", "exit 0");
  makeVersion("2.0.0", newVersion);
  // The target is relative, and `current` returns it as it is written here.
  symlinkSync("1.0.0/zodivu", join(folder, "zodivu"));
  const old = openProgramFolder(join(folder, "1.0.0"));
  old.startNext("2.0.0");
  return {
    old,
    // The limit of one second lets the hanging version fail quickly.
    launch: (): ChildProcess =>
      spawn(join(folder, "zodivu"), ["word"], {
        env: { ...process.env, ORVEK_FIRST_START_LIMIT_S: "1" },
        stdio: "inherit",
      }),
    started: () => (existsSync(join(folder, "started")) ? readFileSync(join(folder, "started"), "utf8") : ""),
    current: () => readlinkSync(join(folder, "zodivu")),
    has: (version: string) => existsSync(join(folder, version)),
  };
}

const OLD_TAKES_OVER = "2.0.0 word\n1.0.0 word\n";

// In the first four rows the old version runs after the new one, and its `exit 0` gives the code.
// A failure or a hang gets the version refused at once, while a kill from outside does not yet. A
// clean exit before coming up counts as the user's wish, so the old version isn't started.
test.each<[what: string, script: string, code: number, started: string, refused: string | undefined]>([
  ["crashes at once", "exit 3", 0, OLD_TAKES_OVER, "2.0.0"],
  ["can't even be run", "exec /nowhere", 0, OLD_TAKES_OVER, "2.0.0"],
  ["hangs", "exec sleep 60", 0, OLD_TAKES_OVER, "2.0.0"],
  ["is killed by somebody", "kill -KILL $$", 0, OLD_TAKES_OVER, undefined],
  ["is closed by the user while it starts", "exit 0", 0, "2.0.0 word\n", undefined],
])("a new version that %s", async (_what, script, code, started, refused) => {
  const program = makeProgram(script);
  // The first value of the `exit` event is the code; it would be null had a signal ended the
  // launcher itself.
  expect((await once(program.launch(), "exit"))[0]).toBe(code);
  expect(program.started()).toBe(started);
  expect(program.current()).toBe("1.0.0/zodivu");
  expect(program.old.refused()?.version).toBe(refused);
});

// Once the link has moved, even code 7 is handed on and not taken for a failed start. The second
// launch goes directly to 2.0.0.
test("a new version that comes up is the program, and ends as any program does", async () => {
  const program = makeProgram(`${COMES_UP}\nexit 7`);
  expect((await once(program.launch(), "exit"))[0]).toBe(7);
  expect(program.current()).toBe("2.0.0/zodivu");
  await once(program.launch(), "exit");
  expect(program.started()).toBe("2.0.0 word\n2.0.0 word\n");
});

// A shell can't hear SIGINT in the background, as the real program does.
test.each(["SIGTERM", "SIGHUP"] as const)("%s reaches the new version", async (signal) => {
  // The single quotes leave `$program` to be expanded when the trap runs.
  const trap = `trap 'echo ended >> "$program/started"; exit 0' TERM INT HUP`;
  // `up` is written after the trap is set, so waiting for it ensures that the signal finds a
  // handler. A shell runs its trap only after the current command ends, hence the short sleeps.
  const program = makeProgram(
    `${trap}\n${COMES_UP}\necho up >> "$program/started"\nwhile :; do sleep 0.1; done`,
  );
  const launcher = program.launch();
  await expect.poll(program.started).toContain("up");
  launcher.kill(signal);
  // The 0 comes from the trap, so the launcher has waited for the new version and passed on its
  // code.
  expect((await once(launcher, "exit"))[0]).toBe(0);
  expect(program.started()).toContain("ended");
});

test("a version that something has ended twice is not tried a third time", async () => {
  const { launch, old, has } = makeProgram("kill -KILL $$");
  await once(launch(), "exit");
  expect(old.refused()).toBeUndefined();
  // After the first kill the version may be tried again, so it is lined up once more.
  old.startNext("2.0.0");
  await once(launch(), "exit");
  const refused = old.refused();
  expect(refused?.version).toBe("2.0.0");
  // Forgetting removes the version's folder as well as the refusal.
  await refused?.forget();
  expect(has("2.0.0")).toBe(false);
  expect(old.refused()).toBeUndefined();
});
