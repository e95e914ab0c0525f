/*
 * Answers the windows' updater requests in a build without updates: the state is a fixed idle, and
 * check, download and install do nothing. Only the automatic update choice has an effect, through
 * the desktop settings.
 */
import { IpcChannels } from "#bridge/channels.ts";
import type { UpdaterState } from "#bridge/desktop.ts";
import type { ShellWindows } from "#shell/port.ts";
import { readDesktopSettings, writeDesktopSettings } from "./desktop-settings.ts";
import { appendDesktopLog } from "./log/desktop-log.ts";

const IDLE: UpdaterState = { status: "idle" };

/** This build gets no updates: nothing is ever checked or downloaded. The user's choice is kept for one that does. */
export function registerUpdaterIpc(windows: ShellWindows): void {
  const nothing = () => undefined;
  windows.handle(IpcChannels.UpdaterGetState, () => IDLE);
  windows.handle(IpcChannels.UpdaterCheck, nothing);
  windows.handle(IpcChannels.UpdaterDownload, nothing);
  windows.handle(IpcChannels.UpdaterQuitAndInstall, nothing);
  // Only a stored false means off; a user who has never chosen counts as on.
  windows.handle(IpcChannels.UpdaterGetAutoUpdate, () => readDesktopSettings().autoUpdate !== false);
  windows.handle(IpcChannels.UpdaterSetAutoUpdate, (_window, enabled: unknown) => {
    // A window can send any value, so it's made a boolean before it is stored.
    writeDesktopSettings({ autoUpdate: Boolean(enabled) });
    appendDesktopLog("updater.autoUpdate.changed", { enabled: Boolean(enabled) });
  });
}
