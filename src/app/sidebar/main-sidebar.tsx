import { useNavigate, useParams } from "@tanstack/react-router";
import { useConversation } from "#agent/queries/conversations.ts";
import { NO_PROJECT_ID } from "#service-api/conversations.ts";
import { useAppStateStore } from "../stores/app-state.ts";
import { Sidebar } from "./sidebar.tsx";

/** The sidebar of all pages but the settings, joined with the page's address. */
export function MainSidebar() {
  const navigate = useNavigate();
  const { conversationId } = useParams({ strict: false });
  const { data: conversation } = useConversation(conversationId);
  const setSelectedWorkspaceId = useAppStateStore((state) => state.setSelectedWorkspaceId);

  function startConversation(workspaceId: string) {
    setSelectedWorkspaceId(workspaceId);
    void navigate({ to: "/" });
  }

  return (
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
  );
}
