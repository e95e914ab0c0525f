import type { ShellDialogs, ShellWindow } from "#shell/port.ts";
import { APP_NAME } from "../build.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";
import { createCrashLoopCounter } from "./crash-loop-counter.ts";

const RENDERER_RELOAD_WINDOW_MS = 60_000;
const RENDERER_MAX_RELOADS_PER_WINDOW = 3;

/** A page that dies comes back, whether it died alone or with the whole browser; one that keeps dying stays away. */
export function attachRendererCrashRecovery(window: ShellWindow, dialogs: ShellDialogs): void {
  const crashes = createCrashLoopCounter(RENDERER_RELOAD_WINDOW_MS, RENDERER_MAX_RELOADS_PER_WINDOW);

  function giveUp(reason: string): void {
    appendDesktopLog("renderer.reload.giveup", { reason }, "error");
    const text = `The window crashed repeatedly (${reason}). Please restart the app.`;
    dialogs.showError(APP_NAME, text);
  }

  window.onPageGone(({ reason }) => {
    if (reason === "clean-exit") return;
    if (crashes.record()) return giveUp(reason);
    appendDesktopLog("renderer.reload", { reason }, "warn");
    window.reload().catch((error) => {
      appendDesktopLog("renderer.reload.failed", { reason, error }, "error");
      giveUp(reason);
    });
  });
}
