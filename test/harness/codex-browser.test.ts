/*
 * Starts the command that the harness puts into BROWSER as a real process and looks at which
 * program it reaches. Shell scripts named xdg-open and zenity take the place of the installed ones
 * and write what they were given to the files opened and shown. variablesIn prepares a program
 * folder and returns the variables, and browse runs the command with them. The two files are
 * removed before each test, so whatever is in them comes from that test.
 */
import { spawnSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { codexHarness } from "#harness/codex.ts";
import { home } from "../fixtures/scratch-home.ts";

const bin = join(home, "bin");
const opened = join(home, "opened");
const shown = join(home, "shown");

beforeAll(() => {
  mkdirSync(bin);
  // Has to be set before variablesIn runs, since the opener is later expected to see this value as
  // its own BROWSER.
  vi.stubEnv("BROWSER", "own-browser");
  program("zenity", `printf '%s\\n' "$@" >${shown}`);
});
beforeEach(() => {
  for (const file of [opened, shown]) rmSync(file, { force: true });
});

/** What Codex is started with when the program lies in this folder. */
async function variablesIn(runtimeDepsDir: string): Promise<Record<string, string>> {
  mkdirSync(runtimeDepsDir, { recursive: true });
  symlinkSync(process.execPath, join(runtimeDepsDir, "codex-acp"));
  await codexHarness.binary?.prepareExtras?.(runtimeDepsDir, { bundle: async () => {} });
  const agent = codexHarness.probeDesktopBuiltin({
    packaged: true,
    runtimeDepsDir,
    requireBase: import.meta.url,
    scriptRuntime: { path: process.execPath, switchVariable: "RUN_AS_SCRIPT" },
  });
  return agent?.env ?? {};
}

test.each([
  [0, "program"],
  [3, "My 100%: programs"],
])("a page that Codex opens reaches the user when the opener ends with %i, from %j", async (code, folder) => {
  const env = await variablesIn(join(home, folder));
  // It is read as a list of command lines.
  expect(env.BROWSER).not.toMatch(/[\s:%]/);
  // The opener writes down its own BROWSER too. It must be the user's "own-browser" and not our
  // command, or the opener could call that again without end.
  program("xdg-open", `printf '%s\\n' "$BROWSER" "$@" >${opened}; exit ${code}`);
  // If a shell expanded the address, touch would create the file shown, which must not exist when
  // the opener succeeds. IFS takes the place of a space, so the address holds no white space.
  const address = `https://sign-in.test/?a=1&b=%20\`touch\${IFS}${shown}\`;$(exit)*'"`;
  browse(env, address);
  expect(readFileSync(opened, "utf8")).toBe(`own-browser\n${address}\n`);
  if (code === 0) expect(existsSync(shown)).toBe(false);
  else expect(readFileSync(shown, "utf8").split("\n")).toContain(`--entry-text=${address}`);
});

test.each(["file:///etc/passwd", "--help", "javascript:https://a.test", "https://a.test/ b", ""])(
  "%j is no page, and nothing opens it",
  async (address) => {
    const env = await variablesIn(mkdtempSync(join(home, "program-")));
    program("xdg-open", `touch ${opened}`);
    expect(browse(env, address).status).toBe(1);
    expect([opened, shown].filter(existsSync)).toEqual([]);
  },
);

function program(name: string, script: string): void {
  writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
}

/**
 * Our folder comes first in PATH, so the scripts win over installed programs. No shell is involved
 * here, so the address arrives as one argument.
 */
function browse(env: Record<string, string>, address: string) {
  const path = [bin, "/usr/bin", "/bin"].join(":");
  return spawnSync(env.BROWSER ?? "", [address], { env: { ...env, PATH: path } });
}
