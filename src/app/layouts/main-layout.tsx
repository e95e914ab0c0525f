import { Outlet, useMatches, useRouter } from "@tanstack/react-router";
import { useEffect } from "react";
import { Sidebar } from "../sidebar/sidebar.tsx";
import { AppShell } from "./app-shell.tsx";
import { useDamagedSettingsNotice } from "./damaged-settings.ts";

declare module "@tanstack/react-router" {
  interface StaticDataRouteOption {
    /** The page draws a `SidebarPanel` of its own, as the settings do. */
    hasOwnSidebar?: boolean;
  }
}

/**
 * The frame around every page. The sidebar outlives the pages, since drawing it anew costs more than a change of the
 * page may take; pages draw an `AppMain`.
 */
export function MainLayout() {
  const hasOwnSidebar = useMatches({
    select: (matches) => matches.some(({ staticData }) => staticData.hasOwnSidebar === true),
  });
  useFocusOnNewPages();
  useDamagedSettingsNotice();
  return (
    <AppShell>
      <Sidebar hidden={hasOwnSidebar} />
      <Outlet />
    </AppShell>
  );
}

/** Whatever had the focus may have gone with the last page; then the entry that leads to the new one takes it, or the new one's first button. */
function useFocusOnNewPages(): void {
  const router = useRouter();
  useEffect(
    () =>
      router.subscribe("onResolved", () =>
        requestAnimationFrame(() => {
          const focused = document.activeElement;
          if (focused !== document.body && focused && isVisible(focused)) return;
          const entries = document.querySelectorAll<HTMLElement>(
            "[aria-current=page], main :is(button, a[href])",
          );
          [...entries].find((entry) => isVisible(entry))?.focus();
        }),
      ),
    [router],
  );
}

const isVisible = (element: Element) => element.checkVisibility({ visibilityProperty: true });
