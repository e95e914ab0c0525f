/*
 * Checks how the user's PATH is put together and how it is asked of a login shell. The first test
 * replaces the probe by a fixed answer and looks at merging alone; the second runs the real probe
 * against small scripts that act as shells.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import {
  probeLoginShellPath,
  resolveUserPath,
  type UserPathResult,
} from "../../src/main/login-shell-path.ts";

// On Windows the path is returned untouched, even with its empty entry. Elsewhere the user's
// entries come first in their own spelling, then the shell's, then the usual folders. A trailing
// slash makes no difference in comparing, so `/tools/` is not added after `/tools`.
test.each<[platform: NodeJS.Platform, probed: string | null, result: UserPathResult]>([
  ["win32", "/tools", { path: "/bin::/usr/bin/", source: "skipped", added: [] }],
  [
    "linux",
    "/usr/bin:/tools:/bin/:/tools/",
    {
      path: "/bin:/usr/bin/:/tools:/usr/local/bin:/home/me/.local/bin",
      source: "login-shell",
      added: ["/tools", "/usr/local/bin", "/home/me/.local/bin"],
    },
  ],
  [
    "darwin",
    null,
    {
      path: "/bin:/usr/bin/:/opt/homebrew/bin:/usr/local/bin:/home/me/.local/bin",
      source: "fallback-dirs",
      added: ["/opt/homebrew/bin", "/usr/local/bin", "/home/me/.local/bin"],
    },
  ],
])("PATH on %s, whose shell says %j", async (platform, probed, result) => {
  const user = { platform, home: "/home/me", path: "/bin::/usr/bin/", separator: ":" };
  expect(await resolveUserPath({ ...user, probe: async () => probed })).toEqual(result);
});

// The probe hands its command over as the second argument, which `eval "$2"` runs. The background
// `sleep` keeps the output open, so the probe must not wait for it to close. An exit code of 3
// spoils even an answer already printed.
test.each([
  ["greets and leaves something running", 'echo Welcome; sleep 30 & PATH=/tools; eval "$2"', "/tools"],
  ["fails", 'eval "$2"; exit 3', "The login shell ended with 3."],
  ["hangs", "sleep 30", "The login shell hangs."],
])("a login shell that %s", async (_what, script, outcome) => {
  const folder = mkdtempSync(join(tmpdir(), "shell-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const shell = join(folder, "shell");
  writeFileSync(shell, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  expect(await probeLoginShellPath(shell).catch((error: Error) => error.message)).toBe(outcome);
});
