import type { DesktopShell, ShellWindow } from "#shell/port.ts";
import { appendDesktopLog, desktopLogDir } from "../log/desktop-log.ts";
import { createConsoleThrottle } from "./console-throttle.ts";
import { watchStartupSnapshots } from "./startup-snapshot.ts";

/** One allowance for all windows: a noisy page must not fill the log. */
const consoleThrottle = createConsoleThrottle();

/** Writes into the log what happens to a window and its page, so that a blank one can be explained later. */
export function attachWindowDiagnostics(window: ShellWindow, { app }: DesktopShell): void {
  const { version: appVersion, packaged, platform, arch } = app;
  const windowId = window.id;
  appendDesktopLog("window.created", {
    windowId,
    appVersion,
    packaged,
    platform,
    arch,
    logDir: desktopLogDir,
  });
  window.onUnresponsive(() =>
    appendDesktopLog("window.unresponsive", { windowId, url: window.url() }, "warn"),
  );
  window.onResponsive(() => appendDesktopLog("window.responsive", { windowId, url: window.url() }));
  window.onLoadFailed(({ isMainFrame, errorCode, errorDescription, validatedURL }) => {
    // What a page embeds is its own affair.
    if (!isMainFrame) return;
    const failure = { errorCode, errorDescription, validatedURL, currentURL: window.url() };
    appendDesktopLog("renderer.didFailLoad", { windowId, ...failure }, "error");
  });
  window.onPageGone(({ reason, exitCode }) => {
    appendDesktopLog(
      "renderer.renderProcessGone",
      { windowId, url: window.url(), reason, exitCode },
      "error",
    );
  });
  window.onConsoleMessage(({ level, message, line, sourceId }) => {
    if (level !== "warning" && level !== "error") return;
    const outcome = consoleThrottle.count();
    if (outcome === "keep") {
      const fields = { windowId, level, message, line, sourceId, url: window.url() };
      appendDesktopLog("renderer.console", fields, level === "error" ? "error" : "warn");
    } else if (outcome === "first-drop") {
      const { limitPerMinute } = consoleThrottle;
      appendDesktopLog("renderer.console.dropped", { windowId, reason: "rate-limit", limitPerMinute });
    }
  });
  window.onLoadFinished(() => appendDesktopLog("renderer.didFinishLoad", { windowId, url: window.url() }));
  watchStartupSnapshots(window);
}
