import type { ShellDialogs, ShellWindow } from "#shell/port.ts";
import { APP_NAME } from "../build.ts";
import { serializeError } from "../log/bounded-fields.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";
import { createCrashLoopCounter } from "./crash-loop-counter.ts";

const RENDERER_RELOAD_WINDOW_MS = 60_000;
const RENDERER_MAX_RELOADS_PER_WINDOW = 3;
/** A page that has said nothing for this long after it was reported won't come back, and can't even be closed. */
const RENDERER_HANG_LIMIT_MS = 15_000;

/** A page that dies or hangs comes back, also when the whole browser has died; one that keeps dying stays away. */
export function attachRendererCrashRecovery(window: ShellWindow, dialogs: ShellDialogs): void {
  const crashes = createCrashLoopCounter(RENDERER_RELOAD_WINDOW_MS, RENDERER_MAX_RELOADS_PER_WINDOW);
  let hangLimit: NodeJS.Timeout | undefined;

  function recover(reason: string): void {
    if (crashes.record()) {
      void giveUp(reason);
      return;
    }
    appendDesktopLog("renderer.reload", { reason }, "warn");
    window.reload().catch(async (error) => {
      appendDesktopLog("renderer.reload.failed", { reason, error: serializeError(error) }, "error");
      await giveUp(reason);
      // Nothing is left on the screen that the user could close, for instance after his desktop has ended.
      await window.close();
    });
  }

  function giveUp(reason: string): Promise<void> {
    appendDesktopLog("renderer.reload.giveup", { reason }, "error");
    const text = `The window crashed repeatedly (${reason}). Please restart the app.`;
    return dialogs.showError(APP_NAME, text);
  }

  window.onPageGone(({ reason }) => {
    clearTimeout(hangLimit);
    if (reason !== "clean-exit") recover(reason);
  });
  window.onUnresponsive(() => {
    hangLimit = setTimeout(recover, RENDERER_HANG_LIMIT_MS, "unresponsive");
  });
  window.onResponsive(() => clearTimeout(hangLimit));
  window.onClosed(() => clearTimeout(hangLimit));
}
