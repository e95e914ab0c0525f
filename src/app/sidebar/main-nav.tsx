/*
 * Draws the fixed navigation at the top of the sidebar: one item for the capability pages, then
 * items for the plug-in pages that are to show in the menu. The registry's entries are split into
 * those with an item of their own and those gathered behind a "more" menu, and both kinds open
 * through the same function. Each way out steps the sidebar back before it navigates. What is
 * highlighted follows from the pathname alone.
 */
import { useLocation, useNavigate } from "@tanstack/react-router";
import { AppWindow, Blocks, LayoutGrid } from "lucide-react";
import { useTranslation } from "react-i18next";
import { pluginAppRoute } from "#plugin-ui/look-ups.ts";
import { type PluginUiEntry, pluginUiRegistry } from "#plugin-ui/registry.ts";
import { Menu, MenuItem } from "#ui/menu.tsx";
import { useSidebar } from "#ui/sidebar-frame.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { CAPABILITY_PAGES } from "../capabilities/pages.ts";
import { PLUGIN_APP_ROUTE } from "../plugin-apps/find-plugin-app.ts";

type AppEntry = PluginUiEntry<"appEntry">;

/** The way to what agents can do, and to the pages of plug-ins. */
export function SidebarMainNav() {
  const { t } = useTranslation("agent");
  const navigate = useNavigate();
  const { stepBack } = useSidebar();
  const path = useLocation({ select: ({ pathname }) => pathname });
  const { direct, others } = menuEntries();
  // The slash added to both sides makes only whole segments match: for a route `/x/a`, the paths
  // `/x/a` and `/x/a/b` count as open, but `/x/ab` does not.
  const isOpen = ({ pluginId, id }: AppEntry) => `${path}/`.startsWith(`${pluginAppRoute(pluginId, id)}/`);

  function open({ pluginId, id }: AppEntry) {
    stepBack();
    void navigate({ to: PLUGIN_APP_ROUTE, params: { pluginId, _splat: id } });
  }

  return (
    <nav className="px-2.5 pt-2.5" aria-label={t("common.skillsAndPlatforms")}>
      <SidebarItem
        icon={Blocks}
        label={t("common.skillsAndPlatforms")}
        active={CAPABILITY_PAGES.some((page) => page.path === path)}
        onClick={() => {
          stepBack();
          void navigate({ to: CAPABILITY_PAGES[0].path });
        }}
      />
      {direct.map((entry) => (
        <SidebarItem
          key={`${entry.pluginId}/${entry.id}`}
          icon={entry.icon ?? AppWindow}
          label={t(entry.titleKey)}
          active={isOpen(entry)}
          onClick={() => open(entry)}
        />
      ))}
      {others.length > 0 && (
        <Menu
          side="right"
          trigger={<SidebarItem icon={LayoutGrid} label={t("web:nav.more")} active={others.some(isOpen)} />}
        >
          {others.map((entry) => (
            <MenuItem
              key={`${entry.pluginId}/${entry.id}`}
              icon={entry.icon ?? AppWindow}
              onSelect={() => open(entry)}
            >
              {t(entry.titleKey)}
            </MenuItem>
          ))}
        </Menu>
      )}
    </nav>
  );
}

/** A single entry needs no menu. */
function menuEntries(): { direct: AppEntry[]; others: AppEntry[] } {
  const entries = pluginUiRegistry.list("appEntry").filter(({ showInMenu }) => showInMenu);
  // `groupBy` leaves out a group that got no entries, hence the empty defaults.
  const { pinned = [], others = [] } = Object.groupBy(entries, ({ pinnedInMenu }) =>
    pinnedInMenu ? "pinned" : "others",
  );
  // With two pinned and one other entry, all three stand directly and the menu is left out; with
  // two others, the menu holds both.
  return others.length > 1 ? { direct: pinned, others } : { direct: [...pinned, ...others], others: [] };
}
