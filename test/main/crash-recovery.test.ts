/*
 * Replays crashes at chosen times and checks what the host does about each: reload, restart
 * without graphics acceleration, or give up with a message. The recoveries are attached to a fake
 * shell, which notes its actions in `done`; `afterCrashes` moves the clock, sets off a crash and
 * reads that list. The last test feeds times straight into the console throttle.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";

// Hoisted code runs before the static imports, so the scratch home is in place when the settings
// module loads.
await vi.hoisted(() => import("../fixtures/scratch-home.ts"));

import { readDesktopSettings, writeDesktopSettings } from "../../src/main/desktop-settings.ts";
import { installGpuCrashRecovery } from "../../src/main/recovery/graphics-recovery.ts";
import { attachRendererCrashRecovery } from "../../src/main/recovery/page-recovery.ts";
import { createConsoleThrottle } from "../../src/main/window/console-throttle.ts";
import { createFakeShell } from "../fixtures/fake-shell.ts";

beforeEach(() => {
  // Only `Date` is faked, so promises and real timers go on working.
  vi.useFakeTimers({ now: 0, toFake: ["Date"] });
  writeDesktopSettings({ gpuAcceleration: true });
});
afterEach(() => vi.useRealTimers());

/** What the host does at each crash, given in seconds after its start. */
async function afterCrashes(seconds: number[], crash: () => void, done: string[]): Promise<string[]> {
  const answers: string[] = [];
  for (const second of seconds) {
    // Emptied in place, because the shell keeps pushing to this same array.
    done.length = 0;
    vi.setSystemTime(second * 1000);
    crash();
    answers.push(done.join());
  }
  return answers;
}

// One crash at 100 s is early enough to restart at once, while one at 200 s only reloads. Four
// within 30 s make a loop, but with the fourth at 390 s the earlier ones no longer count.
test.each<[at: number[], answers: string[], isAccelerated: boolean]>([
  [[100], ["early-startup-gpu-crash"], true],
  [[200, 210, 220, 230], ["reload", "reload", "reload", "gpu-crash-loop"], true],
  [[200, 210, 220, 390], ["reload", "reload", "reload", "reload"], true],
  // There is nothing left to switch off, and the program must not restart for ever.
  [[1, 2, 3, 4, 5], Array(5).fill("reload"), false],
])("graphics that crash at %j: %j", async (at, answers, isAccelerated) => {
  const shell = createFakeShell();
  await shell.windows.create({} as never);
  installGpuCrashRecovery(shell, isAccelerated, (reason) => {
    shell.done.push(reason);
    // A real restart would not come back, so this promise never settles.
    return new Promise<never>(() => undefined);
  });
  const crash = () => shell.childProcessGone.emit({ type: "GPU", reason: "crashed", exitCode: 139 });
  expect(await afterCrashes(at, crash, shell.done)).toEqual(answers);
  // Acceleration must be switched off exactly when the last answer was a restart. In the last row
  // it stays on in the file, as only reloads happened.
  const restarted = answers.at(-1) !== "reload";
  expect(readDesktopSettings().gpuAcceleration).toBe(!restarted);
});

// The first three crashes are alike in both rows. A fourth at 30 s ends in the message, at 61 s in
// another reload.
test.each([
  [[0, 10, 20, 61], "reload"],
  [[0, 10, 20, 30], "Zodivu: The window crashed repeatedly (crashed). Please restart the app."],
])("a page that crashes at %j: %s", async (at, last) => {
  const shell = createFakeShell();
  await shell.windows.create({} as never);
  const [window] = shell.open();
  if (!window) throw new Error("There is no window.");
  attachRendererCrashRecovery(window, shell.dialogs);
  const crash = () => window.pageGone.emit({ reason: "crashed", exitCode: 5 });
  expect(await afterCrashes(at, crash, shell.done)).toEqual(["reload", "reload", "reload", last]);
});

test("a noisy page fills the log no further than its allowance", () => {
  const throttle = createConsoleThrottle(0);
  const outcomes = Array.from({ length: 123 }, () => throttle.count(1000));
  // Index 118 is the 119th message: the 120th is still kept, the 121st is marked as the first
  // loss, and later ones are dropped silently.
  expect(outcomes.slice(118)).toEqual(["keep", "keep", "first-drop", "drop", "drop"]);
  // The allowance is renewed 60,001 ms after the throttle was made, though just 59,001 ms after
  // the messages.
  expect(throttle.count(60_001)).toBe("keep");
});
