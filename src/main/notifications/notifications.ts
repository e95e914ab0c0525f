/** Notices of the desktop for what happens while the user looks elsewhere, and the way back from them. */
import { IpcChannels } from "#bridge/channels.ts";
import type { DesktopNotification, NotificationActivation } from "#bridge/desktop.ts";
import type { DesktopShell, ShellWindow } from "#shell/port.ts";
import { serializeError } from "../log/bounded-fields.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";
import { raiseFirstWindow } from "../window/main-window.ts";
import { isKindEnabled, readNotificationSettings, writeNotificationSetting } from "./preferences.ts";

/**
 * Connects the pages, the desktop's notices and the window. The three variables below live as long
 * as the registration and are shared by all handlers: a page's messages set the route and the
 * ready window, and a notice's callback uses them to hand its route over.
 */
export function registerNotificationIpc(shell: DesktopShell, ensureWindow: () => Promise<unknown>): void {
  const { windows, notifications } = shell;
  let activeRoute: string | undefined;
  /** Waits for a page that listens; only the last one counts. */
  let pendingActivation: NotificationActivation | null = null;
  /** The window whose page takes activations as they come. */
  let readyWindow: ShellWindow | undefined;

  async function show(notification: DesktopNotification): Promise<void> {
    const { kind, title, body, route } = notification;
    if (!(await notifications.supported()) || !isKindEnabled(kind)) return;
    const [window] = windows.all();
    if (shouldSuppress(window, route, activeRoute)) return;
    // The callback runs after show has ended, so its failures need a catch of their own.
    notifications.show({ title, body }, () => activate(route).catch(reportFailure));
  }

  async function activate(route: string | undefined): Promise<void> {
    // Kept before the window is ensured, so that a page which loads meanwhile can already fetch
    // it. A notice without a route leaves an earlier one in place.
    if (route) pendingActivation = { route };
    await ensureWindow();
    await raiseFirstWindow(shell);
    // Asked again, since ensureWindow may have changed which windows there are.
    const [window] = windows.all();
    // If the page isn't ready, the activation stays until the page takes it.
    if (!window || window !== readyWindow || !pendingActivation) return;
    window.send(IpcChannels.NotificationActivated, pendingActivation);
    // Cleared once sent, or the page could take the same activation a second time.
    pendingActivation = null;
  }

  windows.on(IpcChannels.NotificationShow, (_window, notification: DesktopNotification) => {
    show(notification).catch(reportFailure);
  });
  windows.on(IpcChannels.NotificationSetActiveRoute, (_window, route: string) => {
    activeRoute = route;
  });
  windows.on(IpcChannels.NotificationSetRendererReady, (window, ready: boolean) => {
    // A window that stops listening only withdraws itself: a late message from an old one doesn't
    // unset its successor.
    if (ready) readyWindow = window;
    else if (readyWindow === window) readyWindow = undefined;
  });
  windows.handle(IpcChannels.NotificationTakePendingActivation, () => {
    // Read and cleared in one go, so a second call gets null.
    const taken = pendingActivation;
    pendingActivation = null;
    return taken;
  });
  windows.handle(IpcChannels.NotificationGetSettings, readNotificationSettings);
  windows.handle(IpcChannels.NotificationSetSetting, (_window, key: string, enabled: unknown) =>
    writeNotificationSetting(key, Boolean(enabled)),
  );
}

/** Nobody is told what is already before their eyes. */
export function shouldSuppress(
  window: Pick<ShellWindow, "isFocused"> | undefined,
  route: string | undefined,
  activeRoute: string | undefined,
): boolean {
  if (!window) return true;
  // With the window focused on "/a", a notice for "/b" is shown, but one for "/a" or without a
  // route isn't. Without focus, every notice is shown.
  return window.isFocused() && (!route || route === activeRoute);
}

function reportFailure(error: unknown): void {
  appendDesktopLog("notification.show.failed", { error: serializeError(error) }, "error");
}
