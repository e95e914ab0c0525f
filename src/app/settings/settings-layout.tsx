import { Outlet, useLocation, useNavigate } from "@tanstack/react-router";
import { ArrowLeft, Info, Settings2 } from "lucide-react";
import { useTranslation } from "react-i18next";
import { SidebarPanel, useSidebar } from "#ui/sidebar-frame.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { AppMain } from "../layouts/app-shell.tsx";
import { SidebarHeader } from "../sidebar/sidebar-header.tsx";

const PAGES = [
  { to: "/setting/general", label: "setting.general.title", icon: Settings2 },
  { to: "/setting/aboutus", label: "setting.about.title", icon: Info },
] as const;

/** The settings pages with a sidebar of their own. */
export function SettingsLayout() {
  const { t } = useTranslation("web");
  const navigate = useNavigate();
  const { stepBack } = useSidebar();
  const path = useLocation({ select: ({ pathname }) => pathname });
  const current = PAGES.find(({ to }) => path.startsWith(to)) ?? PAGES[0];

  function open(to: "/" | (typeof PAGES)[number]["to"]) {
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
            {PAGES.map((page) => (
              <SidebarItem
                key={page.to}
                icon={page.icon}
                label={t(page.label)}
                active={page === current}
                onClick={() => open(page.to)}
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
