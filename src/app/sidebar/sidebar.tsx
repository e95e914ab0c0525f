import { SquarePen } from "lucide-react";
import { useTranslation } from "react-i18next";
import { ScrollArea } from "#ui/scroll-area.tsx";
import { SidebarPanel, useSidebar } from "#ui/sidebar-frame.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { SidebarHeader } from "./sidebar-header.tsx";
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
