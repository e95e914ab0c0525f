import { IpcChannels } from "#bridge/channels.ts";
import type { DesktopShell } from "#shell/port.ts";
import { APP_NAME, BUILD_COMMIT, PATHS } from "./build.ts";
import { errorText, serializeError } from "./log/bounded-fields.ts";
import { appendDesktopLog, appendPageLog, desktopLogDir } from "./log/desktop-log.ts";
import { ensureUserPath } from "./login-shell-path.ts";
import { registerNotificationIpc } from "./notifications/notifications.ts";
import type { QuitHandling } from "./quit.ts";
import { registerGpuIpc } from "./recovery/graphics-acceleration.ts";
import type { BackgroundService } from "./service/service.ts";
import { registerUpdaterIpc } from "./updater.ts";
import { registerAppProtocolHandler } from "./window/app-protocol.ts";
import { createWindow, showWindowFailure } from "./window/main-window.ts";
import { followThemeSource } from "./window/theme-source.ts";
import { registerFsIpc } from "./workspace-files/channels.ts";
import { registerFsProtocolHandler } from "./workspace-files/file-protocol.ts";

/** Everything between the first sign of the desktop and a service that answers. */
export async function initializeApp(
  shell: DesktopShell,
  service: BackgroundService,
  { exitForRestart, isEnding }: QuitHandling,
): Promise<void> {
  const { app, windows, dialogs } = shell;
  let apiBase = "";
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
  windows.handle(IpcChannels.RelaunchApp, () => exitForRestart("user-requested"));
  followThemeSource(shell);
  registerGpuIpc(windows);
  registerUpdaterIpc(windows);
  registerNotificationIpc(shell, ensureWindow);
  registerFsIpc(shell);
  registerFsProtocolHandler(shell);
  registerAppProtocolHandler(shell, PATHS.renderer);

  apiBase = await service.reserveApiBase();
  const window = createWindow(shell, apiBase);
  serverReady = startService();
  serverReady.catch(async (error) => {
    // Whoever closes the window during the start has ended it, and needs no news of that.
    if (isEnding()) return;
    appendDesktopLog("server.ensure.failed", { error: serializeError(error) }, "fatal");
    await dialogs.showError(APP_NAME, `Failed to start the background service.\n\n${errorText(error)}`);
    app.quit();
  });
  app.onActivate(() => {
    ensureWindow().catch((error) =>
      appendDesktopLog("window.create.failed", { error: serializeError(error) }, "error"),
    );
  });
  try {
    await window;
  } catch (error) {
    if (isEnding()) return;
    await showWindowFailure(shell, error);
    throw error;
  }

  async function ensureWindow(): Promise<void> {
    if (windows.all().length === 0) await createWindow(shell, apiBase);
  }

  async function startService(): Promise<void> {
    await completePath();
    const origin = await service.ensureServer();
    if (origin !== apiBase) {
      throw new Error(`server origin drifted from the reserved apiBase: ${origin} != ${apiBase}`);
    }
    appendDesktopLog("server.apiBase.confirmed", { origin });
  }
}

/** The service finds the user's agents and tools where the user's terminal does. */
async function completePath(): Promise<void> {
  try {
    appendDesktopLog("plugins.path.resolved", { ...(await ensureUserPath()) });
  } catch (error) {
    appendDesktopLog("plugins.path.failed", { error: serializeError(error) }, "warn");
  }
}
