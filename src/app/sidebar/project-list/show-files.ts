import { useNavigate } from "@tanstack/react-router";
import type { Conversation } from "#service-api/conversations.ts";
import { useAcpApiClient } from "#service-client/client-context.ts";
import { useAppStateStore } from "../../stores/app-state.ts";
import type { RowActions } from "./row-actions.ts";

/** Files belong to a page, so a row's files show once its conversation is on screen, or a new one in its project. */
export function useShowFiles(onScreen: Conversation | undefined, show: () => void): RowActions["showFiles"] {
  const api = useAcpApiClient();
  const navigate = useNavigate();
  return async (of) => {
    const conversationId = "projectId" in of ? await conversationIn(of.projectId) : of.conversationId;
    if (conversationId && conversationId === onScreen?.id) return show();
    if (conversationId) await navigate({ to: "/conversation/$conversationId", params: { conversationId } });
    else if ("projectId" in of) {
      useAppStateStore.getState().setSelectedWorkspaceId(of.projectId);
      await navigate({ to: "/" });
    }
    show();
  };

  /** The one on screen, else the newest. */
  async function conversationIn(projectId: string): Promise<string | undefined> {
    if (onScreen?.extra.workspaceId === projectId) return onScreen.id;
    const newest = await api.listConversations(0, 1, projectId).catch(() => undefined);
    return newest?.items[0]?.id;
  }
}
