/*
 * Frames the settings: a sidebar with the way back to the chat and the list of pages, and beside
 * it the page the router has matched. The address decides which entry is active, so no selection
 * is stored here.
 */
import { Outlet, useLocation, useNavigate } from "@tanstack/react-router";
import { ArrowLeft } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useAppConfig } from "#service-client/app-config.tsx";
import { SidebarPanel, useSidebar } from "#ui/sidebar-frame.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { AppMain } from "../layouts/app-shell.tsx";
import { SETTINGS_PAGES } from "../routes/pages.ts";
import { SidebarHeader } from "../sidebar/sidebar-header.tsx";

/** The settings pages with a sidebar of their own. */
export function SettingsLayout() {
  const { t } = useTranslation("web");
  const navigate = useNavigate();
  const { stepBack } = useSidebar();
  const config = useAppConfig();
  // A page without `shownWith` is always listed; one with it appears only while the config entry
  // of that name is truthy.
  const pages = SETTINGS_PAGES.filter((page) => !("shownWith" in page) || config[page.shownWith]);
  const path = useLocation({ select: ({ pathname }) => pathname });
  // Matching by prefix keeps an entry active on addresses below its page. The first match wins, so
  // the order of SETTINGS_PAGES matters if one path begins with another.
  const current = pages.find((page) => path.startsWith(page.path)) ?? SETTINGS_PAGES[0];

  function open(to: "/" | (typeof SETTINGS_PAGES)[number]["path"]) {
    stepBack();
    void navigate({ to });
  }

  return (
    <>
      <SidebarPanel label={t("agent:common.settings")}>
        <SidebarHeader />
        <nav className="flex flex-col gap-2.5 px-2.5">
          <SidebarItem icon={ArrowLeft} label={t("setting.backToChat")} onClick={() => open("/")} />
          <div>
            {pages.map((page) => (
              <SidebarItem
                key={page.path}
                icon={page.icon}
                label={t(page.label)}
                active={page === current}
                onClick={() => open(page.path)}
              />
            ))}
          </div>
        </nav>
      </SidebarPanel>
      <AppMain>
        <Outlet />
      </AppMain>
    </>
  );
}
