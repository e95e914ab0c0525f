/*
 * Connects the page's requests to the host, then opens the window and starts the background
 * service side by side. The service's address is reserved first, so the window can be told where
 * to reach a server that doesn't answer yet. The handlers and nested functions share that address
 * and the promise of the service's start. Once the service is ready and the page has reported its
 * phase, the version is settled and the updater starts. A service that fails to start is dealt
 * with here, while a failed window is thrown on to the caller.
 */
import { IpcChannels, renderPhaseEvent } from "#bridge/channels.ts";
import type { DesktopShell } from "#shell/port.ts";
import { APP_NAME, BUILD_COMMIT, DOWNLOAD_PAGE_URL, PATHS } from "./build.ts";
import { errorText, serializeError } from "./log/bounded-fields.ts";
import { appendDesktopLog, appendPageLog, desktopLogDir } from "./log/desktop-log.ts";
import { ensureUserPath } from "./login-shell-path.ts";
import { registerNotificationIpc } from "./notifications/notifications.ts";
import type { QuitHandling } from "./quit.ts";
import { registerGpuIpc } from "./recovery/graphics-acceleration.ts";
import type { BackgroundService } from "./service/service.ts";
import { createDesktopUpdater } from "./updater/desktop-updater.ts";
import { settleVersion } from "./updater/first-start.ts";
import type { ProgramFolder } from "./updater/program-folder.ts";
import { registerAppProtocolHandler } from "./window/app-protocol.ts";
import { createWindow, showWindowFailure } from "./window/main-window.ts";
import { followThemeSource } from "./window/theme-source.ts";
import { registerFsIpc } from "./workspace-files/channels.ts";
import { registerFsProtocolHandler } from "./workspace-files/file-protocol.ts";

/** Everything between the first sign of the desktop and a service that answers. */
export async function initializeApp(
  shell: DesktopShell,
  service: BackgroundService,
  quitting: QuitHandling,
  versions?: ProgramFolder,
): Promise<void> {
  const { app, windows, dialogs } = shell;
  const { exitForRestart, isEnding } = quitting;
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
  const interfaceShown = Promise.withResolvers<void>();
  windows.on(IpcChannels.DesktopLog, (_window, message: { event?: unknown }) => {
    appendPageLog(message);
    // The page logs through this same channel, so its phase event doubles as the signal that the
    // interface is up. Repeats change nothing, as a promise resolves once.
    if (message?.event === renderPhaseEvent("app")) interfaceShown.resolve();
  });
  // Reads the variable at each request, so that a page gets the promise of the real start and not
  // the resolved one it began with.
  windows.handle(IpcChannels.ServerReady, () => serverReady);
  windows.handle(IpcChannels.SelectDirectory, (window) => dialogs.selectFolder(window));
  windows.handle(IpcChannels.RelaunchApp, () => exitForRestart("user-requested"));
  followThemeSource(shell);
  registerGpuIpc(windows);
  const updater = createDesktopUpdater(shell, quitting, versions);
  registerNotificationIpc(shell, ensureWindow);
  registerFsIpc(shell);
  registerFsProtocolHandler(shell);
  registerAppProtocolHandler(shell, PATHS.renderer);

  apiBase = await service.reserveApiBase();
  const windowFacts = {
    apiBase,
    updater: { isActive: updater.isActive, downloadPageUrl: DOWNLOAD_PAGE_URL },
  };
  const window = createWindow(shell, windowFacts);
  // No await may come between this and the window's creation, or a page could ask while the
  // placeholder still says ready.
  serverReady = startService();
  serverReady.catch(async (error) => {
    // Whoever closes the window during the start has ended it, and needs no news of that.
    if (isEnding()) return;
    appendDesktopLog("server.ensure.failed", { error: serializeError(error) }, "fatal");
    if (versions?.isFirstStart()) return quitting.giveWay();
    await dialogs.showError(APP_NAME, `Failed to start the background service.\n\n${errorText(error)}`);
    app.quit();
  });
  // Needs both, in either order. The empty second handler is for a failed start, which the catch
  // above already reports.
  Promise.all([serverReady, interfaceShown.promise]).then(
    async () => {
      if (versions) await settleVersion(versions, service);
      updater.start();
    },
    () => undefined,
  );
  app.onActivate(() => {
    ensureWindow().catch((error) =>
      appendDesktopLog("window.create.failed", { error: serializeError(error) }, "error"),
    );
  });
  // Awaited only now, so that the service is already starting while the window opens.
  try {
    await window;
  } catch (error) {
    if (isEnding()) return;
    if (!versions?.isFirstStart()) await showWindowFailure(shell, error);
    throw error;
  }

  async function ensureWindow(): Promise<void> {
    // A replacement window gets the same facts, and so the same address.
    if (windows.all().length === 0) await createWindow(shell, windowFacts);
  }

  async function startService(): Promise<void> {
    await completePath();
    const origin = await service.ensureServer();
    // The window already holds the reserved address. If port 4100 was reserved and the server
    // answers on 4101, the page would call the wrong place, so this counts as a failed start.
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
