/*
 * Puts the sidebar together and holds what its parts share: whether the search is open and whether
 * files take the place of the project list. The search opens from the button or the keys, and both
 * use the same state as the dialog. The files panel appears only when it was asked for and the
 * workspace on screen has files; until then the list stays. Both the panel and the dialog are
 * loaded apart from the rest.
 */
import { lazy, Suspense, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { SidebarPanel } from "#ui/sidebar-frame.tsx";
import { useWorkspaceOnScreen } from "../layouts/workspace-on-screen.ts";
import { useConversationNav } from "../routes/use-conversation-nav.ts";
import type { ConversationSearchDialog } from "../search/conversation-search-dialog.tsx";
import { ConnectionNotice } from "./connection-notice.tsx";
import { SidebarMainNav } from "./main-nav.tsx";
import { usePageState } from "./page-state.ts";
import { SidebarProjectList } from "./project-list/sidebar-project-list.tsx";
import { SidebarQuickNav } from "./quick-nav.tsx";
import { SidebarHeader } from "./sidebar-header.tsx";
import { useSidebarKeys } from "./sidebar-keys.ts";
import { UserMenu } from "./user-menu.tsx";

/**
 * `lazy` expects a default export, so the named one is wrapped. It has to stay outside the
 * component, where a new one at each render would lose the panel's state.
 */
const FilesPanel = lazy(async () => ({ default: (await import("./files-panel.tsx")).FilesPanel }));

/** The sidebar of all pages but the settings, where it is hidden and its keys are off. */
export function Sidebar({ hidden }: { hidden: boolean }) {
  const { t } = useTranslation("agent");
  const { openConversation, newConversation, openSettings } = useConversationNav();
  const [searchIsOpen, setSearchOpen] = usePageState(false);
  const SearchDialog = useSearchDialog(searchIsOpen);
  const [showsFiles, setShowsFiles] = usePageState(false);
  const { files, root } = useWorkspaceOnScreen();

  // Ctrl or Cmd with O also works while the search is open, so the search is closed first and
  // doesn't cover the new conversation.
  function startConversation() {
    setSearchOpen(false);
    newConversation();
  }

  useSidebarKeys({
    enabled: !hidden,
    searchIsOpen,
    // The key closes an open search as well, whereas the button only opens it.
    onToggleSearch: () => setSearchOpen(!searchIsOpen),
    onNewConversation: startConversation,
  });

  return (
    <>
      <SidebarPanel label={t("nav.sidebar")} hidden={hidden}>
        <SidebarHeader />
        <SidebarQuickNav onNewConversation={startConversation} onSearch={() => setSearchOpen(true)} />
        <SidebarMainNav />
        {showsFiles && files ? (
          <Suspense>
            <FilesPanel files={files} root={root} onBack={() => setShowsFiles(false)} />
          </Suspense>
        ) : (
          <SidebarProjectList onShowFiles={() => setShowsFiles(true)} />
        )}
        <footer className="px-2.5 pt-1 pb-2.5">
          <ConnectionNotice />
          <UserMenu onOpenSettings={openSettings} />
        </footer>
      </SidebarPanel>
      {SearchDialog && (
        <SearchDialog
          open={searchIsOpen}
          onOpenChange={setSearchOpen}
          onNavigate={openConversation}
          onNewConversation={newConversation}
        />
      )}
    </>
  );
}

/**
 * The search loads once the window has shown and rests. React's own way to wait for a component would keep it from the
 * screen for another third of a second.
 */
function useSearchDialog(isWanted: boolean): typeof ConversationSearchDialog | undefined {
  const [Dialog, setDialog] = useState<typeof ConversationSearchDialog>();
  useEffect(() => {
    const load = async () => {
      const module = await import("../search/conversation-search-dialog.tsx");
      // React calls a function given to a state setter, so the component is wrapped in another one
      // to be stored and not run.
      setDialog(() => module.ConversationSearchDialog);
    };
    // If the search is wanted before the window has come to rest, the cleanup cancels the waiting
    // request and the load starts at once. A repeated import is answered from the module cache.
    if (isWanted) {
      void load();
      return;
    }
    const turn = requestIdleCallback(load);
    return () => cancelIdleCallback(turn);
  }, [isWanted]);
  return Dialog;
}
