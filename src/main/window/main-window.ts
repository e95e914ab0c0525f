/*
 * Opens the program's window and can bring an open one back to the front. The page gets the API
 * base as an argument, and the updater and the base for raw files through the preload script. It
 * comes from the development server when one is set, otherwise from the bundle.
 */
import { API_BASE_CLI_ARG, type HostFacts, preloadScript } from "#bridge/preload.ts";
import { FS_HOST, FS_PROTOCOL, ORVEK_APP_ORIGIN } from "#service-api/origins.ts";
import type { DesktopShell, ShellWindow } from "#shell/port.ts";
import { APP_NAME, DEV_SERVER_URL } from "../build.ts";
import { errorText } from "../log/bounded-fields.ts";
import { attachRendererCrashRecovery } from "../recovery/page-recovery.ts";
import { attachWindowDiagnostics } from "./diagnostics.ts";

const APP_BUNDLE_ENTRY_URL = `${ORVEK_APP_ORIGIN}/index.html`;
const DEV_TOOLS_OPEN_MS = 2000;
const BOOT_BACKGROUND_DARK = "#0a0a0a";
const BOOT_BACKGROUND_LIGHT = "#ffffff";

export interface WindowFacts {
  apiBase: string;
  updater: HostFacts["updater"];
}

export async function createWindow(
  shell: DesktopShell,
  { apiBase, updater }: WindowFacts,
): Promise<ShellWindow> {
  const window = await shell.windows.create({
    width: 1200,
    height: 800,
    title: APP_NAME,
    backgroundColor: shell.app.prefersDark() ? BOOT_BACKGROUND_DARK : BOOT_BACKGROUND_LIGHT,
    preload: preloadScript({ rawBase: shell.schemes.browserUrl(`${FS_PROTOCOL}://${FS_HOST}/`), updater }),
    pageArguments: [`${API_BASE_CLI_ARG}=${apiBase}`],
  });
  // Both attach before the load starts, or an early failure of the page would pass without a
  // listener.
  attachWindowDiagnostics(window, shell);
  attachRendererCrashRecovery(window, shell.dialogs);
  if (DEV_SERVER_URL) openDevToolsBehind(window);
  // Waits for the page and for the maximizing together. If either fails, the caller gets a
  // rejection although the window already exists.
  await Promise.all([window.load(DEV_SERVER_URL ?? APP_BUNDLE_ENTRY_URL), window.maximize()]);
  return window;
}

/** They are a window of their own, which would lie over the one that they are for. */
async function openDevToolsBehind(window: ShellWindow): Promise<void> {
  await window.openDevTools();
  // The focus comes back two seconds after the tools have opened. Closing the window sooner clears
  // the timer, so that no closed window is asked for focus.
  const timer = setTimeout(() => window.focus(), DEV_TOOLS_OPEN_MS);
  window.onClosed(() => clearTimeout(timer));
}

export async function raiseFirstWindow(shell: DesktopShell): Promise<void> {
  const [window] = shell.windows.all();
  // Opens nothing itself: without a window the call has no effect.
  if (!window) return;
  if (await window.isMinimized()) await window.restore();
  await window.focus();
}

/** Otherwise the program would end without a word to the user. */
export async function showWindowFailure({ dialogs }: DesktopShell, error: unknown): Promise<void> {
  await dialogs.showError(APP_NAME, `The window could not be opened.\n\n${errorText(error)}`);
}
