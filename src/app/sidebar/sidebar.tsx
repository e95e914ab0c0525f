import { lazy, Suspense, useRef } from "react";
import { useTranslation } from "react-i18next";
import { SidebarPanel } from "#ui/sidebar-frame.tsx";
import { useConversationNav } from "../routes/use-conversation-nav.ts";
import { ConnectionNotice } from "./connection-notice.tsx";
import { usePageState } from "./page-state.ts";
import { SidebarProjectList } from "./project-list/sidebar-project-list.tsx";
import { SidebarQuickNav } from "./quick-nav.tsx";
import { SidebarHeader } from "./sidebar-header.tsx";
import { useSidebarKeys } from "./sidebar-keys.ts";
import { UserMenu } from "./user-menu.tsx";

const ConversationSearchDialog = lazy(async () => ({
  default: (await import("../search/conversation-search-dialog.tsx")).ConversationSearchDialog,
}));

/** The sidebar of all pages but the settings, where it is hidden and its keys are off. */
export function Sidebar({ hidden }: { hidden: boolean }) {
  const { t } = useTranslation("agent");
  const { openConversation, newConversation, openSettings } = useConversationNav();
  const [searchIsOpen, setSearchOpen] = usePageState(false);
  const hasSearched = useRef(false);
  if (searchIsOpen) hasSearched.current = true;

  function startConversation() {
    setSearchOpen(false);
    newConversation();
  }

  useSidebarKeys({
    enabled: !hidden,
    searchIsOpen,
    onToggleSearch: () => setSearchOpen(!searchIsOpen),
    onNewConversation: startConversation,
  });

  return (
    <>
      <SidebarPanel label={t("nav.sidebar")} hidden={hidden}>
        <SidebarHeader />
        <SidebarQuickNav onNewConversation={startConversation} onSearch={() => setSearchOpen(true)} />
        <SidebarProjectList />
        <footer className="px-2.5 pt-1 pb-2.5">
          <ConnectionNotice />
          <UserMenu onOpenSettings={openSettings} />
        </footer>
      </SidebarPanel>
      {hasSearched.current && (
        <Suspense>
          <ConversationSearchDialog
            open={searchIsOpen}
            onOpenChange={setSearchOpen}
            onNavigate={openConversation}
            onNewConversation={newConversation}
          />
        </Suspense>
      )}
    </>
  );
}
