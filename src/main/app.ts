import { IpcChannels } from "#bridge/channels.ts";
import type { DesktopShell } from "#shell/port.ts";
import { APP_NAME, BUILD_COMMIT, PATHS } from "./build.ts";
import { errorText } from "./log/bounded-fields.ts";
import { appendDesktopLog, appendPageLog, desktopLogDir } from "./log/desktop-log.ts";
import { installQuitHandling } from "./quit.ts";
import type { BackgroundService } from "./service/service.ts";
import { registerAppProtocolHandler } from "./window/app-protocol.ts";
import { createWindow, showWindowFailure } from "./window/main-window.ts";
import { registerFsProtocolHandler } from "./workspace-files/file-protocol.ts";

const THEME_SOURCES = ["system", "light", "dark"] as const;

/** Everything between the first sign of the desktop and a service that answers. */
export async function initializeApp(shell: DesktopShell, service: BackgroundService): Promise<void> {
  const { app, windows, dialogs } = shell;
  const { exitForRestart, isEnding } = installQuitHandling(shell, service.stopServer);
  let serverReady: Promise<void> = Promise.resolve();

  appendDesktopLog("app.ready", {
    version: app.version,
    commit: BUILD_COMMIT,
    packaged: app.packaged,
    platform: app.platform,
    arch: app.arch,
    logDir: desktopLogDir,
  });
  windows.handle(IpcChannels.GetAppVersion, () => app.version);
  windows.on(IpcChannels.DesktopLog, (_window, message: unknown) => appendPageLog(message));
  windows.handle(IpcChannels.ServerReady, () => serverReady);
  windows.handle(IpcChannels.SelectDirectory, (window) => dialogs.selectFolder(window));
  windows.on(IpcChannels.ThemeSetSource, (_window, source: unknown) => {
    const known = THEME_SOURCES.find((theme) => theme === source);
    if (known) app.setColorScheme(known);
  });
  windows.handle(IpcChannels.RelaunchApp, () => exitForRestart("user-requested"));
  registerFsProtocolHandler(shell);
  registerAppProtocolHandler(shell, PATHS.renderer);

  const apiBase = await service.reserveApiBase();
  const window = createWindow(shell, apiBase);
  serverReady = startService(apiBase);
  serverReady.catch(async (error) => {
    // Whoever closes the window during the start has ended it, and needs no news of that.
    if (isEnding()) return;
    appendDesktopLog("server.ensure.failed", { error }, "fatal");
    await dialogs.showError(APP_NAME, `Failed to start the background service.\n\n${errorText(error)}`);
    app.quit();
  });
  app.onActivate(() => {
    if (windows.all().length > 0) return;
    createWindow(shell, apiBase).catch((error) =>
      appendDesktopLog("window.create.failed", { error }, "error"),
    );
  });
  try {
    await window;
  } catch (error) {
    if (isEnding()) return;
    await showWindowFailure(shell, error);
    throw error;
  }

  async function startService(expected: string): Promise<void> {
    const origin = await service.ensureServer();
    if (origin !== expected) {
      throw new Error(`server origin drifted from the reserved apiBase: ${origin} != ${expected}`);
    }
    appendDesktopLog("server.apiBase.confirmed", { origin });
  }
}
