import { useNavigate } from "@tanstack/react-router";
import { PanelRight } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useActiveConversation } from "#agent/queries/active-conversation.ts";
import { useConversation } from "#agent/queries/conversations.ts";
import { AgentConnectionIndicator } from "#agent/view/agent-connection-indicator.tsx";
import { ConversationPage } from "#agent/view/conversation-page.tsx";
import { useHasPanelContent, WorkspaceSidePanel } from "#agent/view/side-panel/workspace-side-panel.tsx";
import { NO_PROJECT_ID } from "#service-api/conversations.ts";
import { IconButton } from "#ui/icon-button.tsx";
import { useWideWindow } from "#ui/narrow-window.ts";
import { NotFound } from "../routes/not-found.tsx";
import { Sidebar } from "../sidebar/sidebar.tsx";
import { useAppStateStore } from "../stores/app-state.ts";
import { AppBody, AppMain, AppShell, AppTopbar, AppWelcome } from "./app-shell.tsx";
import { NewConversationComposer } from "./new-conversation-composer.tsx";

/** The sidebar, and beside it one conversation or the start of a new one. */
export function MainLayout({ conversationId }: { conversationId?: string }) {
  const navigate = useNavigate();
  const setSelectedWorkspaceId = useAppStateStore((state) => state.setSelectedWorkspaceId);
  const { data: conversation } = useConversation(conversationId);
  useActiveConversation(conversationId);

  function startConversation(workspaceId: string) {
    setSelectedWorkspaceId(workspaceId);
    void navigate({ to: "/" });
  }

  return (
    <AppShell>
      <Sidebar
        activeConversationId={conversationId}
        onNavigate={(id) => navigate({ to: "/conversation/$conversationId", params: { conversationId: id } })}
        onNewConversation={() => {
          // A new conversation goes on in the project of the one on screen.
          if (conversation) setSelectedWorkspaceId(conversation.extra.workspaceId ?? NO_PROJECT_ID);
          void navigate({ to: "/" });
        }}
        onNewWorkspaceConversation={startConversation}
        onWorkspaceCreated={startConversation}
      />
      <AppMain>{conversationId ? <OpenConversation conversationId={conversationId} /> : <Welcome />}</AppMain>
    </AppShell>
  );
}

function OpenConversation({ conversationId }: { conversationId: string }) {
  const { t } = useTranslation("web");
  const { data: conversation } = useConversation(conversationId);
  const hasInfo = useHasPanelContent(conversationId);
  const info = useSessionInfoPanel();
  return (
    <>
      <AppTopbar
        bordered
        title={conversation?.name}
        actions={
          <>
            <AgentConnectionIndicator agentId={conversation?.extra.backend} />
            {hasInfo && (
              <IconButton
                icon={PanelRight}
                label={t(info.open ? "sessionInfo.collapse" : "sessionInfo.expand")}
                pressed={info.open}
                tooltipSide="bottom"
                onClick={info.toggle}
              />
            )}
          </>
        }
      />
      <AppBody>
        <ConversationPage
          key={conversationId}
          conversationId={conversationId}
          placeholder={t("composer.placeholder")}
          notFound={<NotFound />}
        />
        {hasInfo && info.open && (
          <WorkspaceSidePanel
            conversationId={conversationId}
            className={
              info.floats
                ? "absolute top-14 right-2 z-1 max-h-2/3 rounded-xl bg-popover shadow-md"
                : "border-l"
            }
          />
        )}
      </AppBody>
    </>
  );
}

/** Where there is room the panel stands beside the conversation; else it opens over it, and only when asked to. */
function useSessionInfoPanel() {
  const { sessionInfoOpen, toggleSessionInfo } = useAppStateStore();
  const [openOver, setOpenOver] = useState(false);
  return useWideWindow()
    ? { floats: false, open: sessionInfoOpen, toggle: toggleSessionInfo }
    : { floats: true, open: openOver, toggle: () => setOpenOver(!openOver) };
}

function Welcome() {
  const { t } = useTranslation("web");
  const { selectedWorkspaceId, setSelectedWorkspaceId } = useAppStateStore();
  return (
    <>
      <AppTopbar />
      <AppBody className="flex-col">
        <AppWelcome badge="BETA" title={t("welcome.title")} description={t("welcome.description")}>
          <NewConversationComposer
            autoFocus
            placeholder={t("composer.placeholder")}
            selectedWorkspaceId={selectedWorkspaceId}
            onSelectWorkspace={setSelectedWorkspaceId}
          />
        </AppWelcome>
      </AppBody>
    </>
  );
}
