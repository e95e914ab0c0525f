import { SquarePen } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useAppConfig } from "#agent/app-config.tsx";
import { classNames } from "#ui/class-names.ts";
import { ScrollArea } from "#ui/scroll-area.tsx";
import { SidebarPanel, SidebarToggle, useSidebar } from "#ui/sidebar-frame.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { SidebarProjectList, type SidebarProjectListProps } from "./sidebar-project-list.tsx";

export interface SidebarProps extends SidebarProjectListProps {
  onNewConversation(): void;
}

export function Sidebar({ onNewConversation, onNavigate, ...list }: SidebarProps) {
  const { t } = useTranslation("agent");
  const { narrow, expanded, toggle } = useSidebar();
  /** In a narrow window the sidebar lies over the page that was just chosen. */
  const stepBack = () => narrow && expanded && toggle();
  return (
    <SidebarPanel label={t("nav.sidebar")}>
      <SidebarHeader />
      <nav className="px-2.5">
        <SidebarItem
          raised
          icon={SquarePen}
          label={t("common.newConversation")}
          onClick={() => {
            stepBack();
            onNewConversation();
          }}
        />
      </nav>
      <ScrollArea fade className="flex-1 px-2.5 pt-3.5 pb-4">
        <SidebarProjectList
          {...list}
          onNavigate={(id) => {
            stepBack();
            onNavigate(id);
          }}
        />
      </ScrollArea>
    </SidebarPanel>
  );
}

function SidebarHeader() {
  const { appVersion, editionLabel, sidebarBrandOffsetClassName } = useAppConfig();
  return (
    <header className="flex items-start pt-4 pr-2.5 pb-3 pl-[18px] [app-region:drag]">
      <div className={classNames("min-w-0 flex-1", sidebarBrandOffsetClassName)}>
        <div className="truncate font-[650] text-[16px] leading-5 tracking-[-0.022em]">Zodivu</div>
        <div className="flex gap-1.5 text-2xs text-muted-foreground tabular-nums">
          <span>{appVersion}</span>
          {editionLabel && <span>{editionLabel}</span>}
        </div>
      </div>
      <SidebarToggle className="[app-region:no-drag]" />
    </header>
  );
}
