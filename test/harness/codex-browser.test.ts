import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { codexHarness } from "#harness/codex.ts";
import { home } from "../fixtures/scratch-home.ts";

const bin = join(home, "bin");
const opened = join(home, "opened");
const shown = join(home, "shown");
let env: Record<string, string>;

beforeAll(async () => {
  const runtimeDepsDir = join(home, "runtime-deps");
  for (const folder of [bin, runtimeDepsDir]) mkdirSync(folder);
  symlinkSync(process.execPath, join(runtimeDepsDir, "codex-acp"));
  await codexHarness.binary?.prepareExtras?.(runtimeDepsDir, { bundle: async () => {} });
  vi.stubEnv("BROWSER", "own-browser");
  const agent = codexHarness.probeDesktopBuiltin({
    packaged: true,
    runtimeDepsDir,
    requireBase: import.meta.url,
    scriptRuntime: { path: process.execPath, switchVariable: "RUN_AS_SCRIPT" },
  });
  env = agent?.env ?? {};
  program("zenity", `printf '%s\\n' "$@" >${shown}`);
});
beforeEach(() => {
  for (const file of [opened, shown]) rmSync(file, { force: true });
});

test.each([0, 3])("a page that Codex opens reaches the user when the opener ends with %i", (code) => {
  program("xdg-open", `printf '%s\\n' "$BROWSER" "$@" >${opened}; exit ${code}`);
  const address = `https://sign-in.test/?a=1&b=%20\`touch\${IFS}${shown}\`;$(exit)*'"`;
  browse(address);
  expect(readFileSync(opened, "utf8")).toBe(`own-browser\n${address}\n`);
  if (code === 0) expect(existsSync(shown)).toBe(false);
  else expect(readFileSync(shown, "utf8").split("\n")).toContain(`--entry-text=${address}`);
});

test.each(["file:///etc/passwd", "--help", "javascript:https://a.test", "https://a.test/ b", ""])(
  "%j is no page, and nothing opens it",
  (address) => {
    program("xdg-open", `touch ${opened}`);
    expect(browse(address).status).toBe(1);
    expect([opened, shown].filter(existsSync)).toEqual([]);
  },
);

function program(name: string, script: string): void {
  writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
}

function browse(address: string) {
  const path = [bin, "/usr/bin", "/bin"].join(":");
  return spawnSync(env.BROWSER ?? "", [address], { env: { ...env, PATH: path } });
}
