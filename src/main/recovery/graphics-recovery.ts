import type { DesktopShell } from "#shell/port.ts";
import { desktopSettingsFile, writeDesktopSettings } from "../desktop-settings.ts";
import { serializeError } from "../log/bounded-fields.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";
import type { RestartReason } from "../quit.ts";
import { createCrashLoopCounter } from "./crash-loop-counter.ts";

const GPU_CRASH_WINDOW_MS = 180_000;
const GPU_MAX_CRASHES_PER_WINDOW = 3;
const EARLY_STARTUP_GPU_CRASH_WINDOW_MS = 120_000;

/**
 * Graphics that keep crashing are switched off, and the program starts again without them. Called as soon as the desktop
 * is ready; `isAccelerated` tells whether this run draws with the graphics hardware at all.
 */
export function installGpuCrashRecovery(
  { app, windows }: DesktopShell,
  isAccelerated: boolean,
  exitForRestart: (reason: RestartReason) => Promise<never>,
): void {
  const appReadyAtMs = Date.now();
  const crashes = createCrashLoopCounter(GPU_CRASH_WINDOW_MS, GPU_MAX_CRASHES_PER_WINDOW);

  function reasonToRestart(): RestartReason | undefined {
    // Without the hardware there is nothing left to switch off; the program would restart for ever.
    if (!isAccelerated) return undefined;
    if (Date.now() - appReadyAtMs <= EARLY_STARTUP_GPU_CRASH_WINDOW_MS) return "early-startup-gpu-crash";
    return crashes.record() ? "gpu-crash-loop" : undefined;
  }

  app.onChildProcessGone(({ type, reason, exitCode, serviceName, name }) => {
    if (type !== "GPU" || reason === "clean-exit") {
      appendDesktopLog("app.childProcessGone", { type, reason, exitCode, serviceName, name }, "warn");
      return;
    }
    appendDesktopLog("gpu.gone", { reason, exitCode }, "error");
    const restart = reasonToRestart();
    if (restart) {
      writeDesktopSettings({ gpuAcceleration: false });
      appendDesktopLog("gpu.disable.relaunch", { settingsFile: desktopSettingsFile, reason: restart });
      exitForRestart(restart);
      return;
    }
    for (const window of windows.all()) {
      window
        .reload()
        .catch((error) =>
          appendDesktopLog("renderer.reload.failed", { error: serializeError(error) }, "error"),
        );
    }
  });
}
