import { useCallback } from "react";
import type { DesktopNotification } from "#bridge/desktop.ts";
import { useAppConfig } from "#service-client/app-config.tsx";

/** Shows a notice outside the window: through the host, which knows the user's switches, else through the browser. */
export function useDesktopNotifier(): (notice: DesktopNotification) => void {
  const { desktopNotifications } = useAppConfig();
  return useCallback(
    (notice) => {
      if (desktopNotifications) desktopNotifications.show(notice);
      else void showInBrowser(notice);
    },
    [desktopNotifications],
  );
}

async function showInBrowser({ title, body }: DesktopNotification): Promise<void> {
  if (!("Notification" in window)) return;
  const { permission } = Notification;
  const answer = permission === "default" ? await Notification.requestPermission() : permission;
  if (answer === "granted") new Notification(title, { body });
}
