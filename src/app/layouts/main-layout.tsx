import { Outlet, useMatches } from "@tanstack/react-router";
import { Activity } from "react";
import { Sidebar } from "../sidebar/sidebar.tsx";
import { AppShell } from "./app-shell.tsx";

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
    select: (matches) => matches.some(({ staticData }) => staticData.hasOwnSidebar),
  });
  return (
    <AppShell>
      <Activity mode={hasOwnSidebar ? "hidden" : "visible"}>
        <Sidebar />
      </Activity>
      <Outlet />
    </AppShell>
  );
}
