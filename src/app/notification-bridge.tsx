import { useLocation, useRouter } from "@tanstack/react-router";
import { useEffect } from "react";
import { useDesktopNotifier } from "#agent/events/desktop-notifier.ts";
import { useConversationStatusNotifications } from "#agent/events/status-notices.ts";
import { useAppConfig } from "#service-client/app-config.tsx";

/** Joins the window with the desktop's notifications: what needs the user goes out, a click on it comes back. */
export function NotificationBridge() {
  const { desktopNotifications } = useAppConfig();
  const pathname = useLocation({ select: (location) => location.pathname });
  const router = useRouter();
  const show = useDesktopNotifier();

  useEffect(() => {
    desktopNotifications?.setActiveRoute(pathname);
  }, [desktopNotifications, pathname]);
  useEffect(
    () => desktopNotifications?.onActivated(({ route }) => router.history.push(route)),
    [desktopNotifications, router],
  );
  useConversationStatusNotifications({
    onNotify({ kind, title, body, conversationId }) {
      // A browser would ask the user for a permission that only the desktop host needs.
      if (desktopNotifications) show({ kind, title, body, route: `/conversation/${conversationId}` });
    },
  });
  return null;
}
