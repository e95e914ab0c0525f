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

/** Who takes the focus on a new page: the tab in its heading that leads there, the sidebar's entry, or the first button. */
const FOCUS_ON_ARRIVAL = [
  "main h1 + * [role=tab][aria-selected=true]",
  "[aria-current=page]",
  "main :is(button, a[href])",
];

/** Whatever had the focus may have gone with the last page. */
function useFocusOnNewPages(): void {
  const router = useRouter();
  useEffect(
    () =>
      router.subscribe("onResolved", () =>
        requestAnimationFrame(() => {
          const focused = document.activeElement;
          if (focused !== document.body && focused && isVisible(focused)) return;
          const heirs = FOCUS_ON_ARRIVAL.flatMap((heir) => [...document.querySelectorAll<HTMLElement>(heir)]);
          heirs.find((heir) => isVisible(heir))?.focus();
        }),
      ),
    [router],
  );
}

const isVisible = (element: Element) => element.checkVisibility({ visibilityProperty: true });
