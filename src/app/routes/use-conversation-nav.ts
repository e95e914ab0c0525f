/*
 * Hands out the ways to move between conversations, the home page and the settings, calling the
 * sidebar's stepBack before each navigation. Starting a conversation can also settle its project,
 * through the selected workspace in the app state. The current match and the query cache are read
 * at the moment of the call rather than while rendering.
 */
import { useQueryClient } from "@tanstack/react-query";
import { useNavigate, useRouter } from "@tanstack/react-router";
import { useMemo } from "react";
import { type Conversation, NO_PROJECT_ID, type Workspace } from "#service-api/conversations.ts";
import { acpQueryKeys } from "#service-client/queries/query-keys.ts";
import { useSidebar } from "#ui/sidebar-frame.tsx";
import { useAppStateStore } from "../stores/app-state.ts";

export interface ConversationNav {
  openConversation(id: string): void;
  /** Goes on in the project of the conversation on screen. */
  newConversation(): void;
  newConversationIn(workspaceId: string): void;
  openSettings(): void;
}

/** Leads to other pages. The answer stays the same for as long as the caller lives, so nothing is drawn for it. */
export function useConversationNav(): ConversationNav {
  const navigate = useNavigate();
  const router = useRouter();
  const queryClient = useQueryClient();
  const { stepBack } = useSidebar();

  return useMemo(() => {
    function newConversationIn(workspaceId: string | undefined) {
      // Without an id the selection stays as it was. It is set before the navigation, so that the
      // home page finds it in place.
      if (workspaceId) useAppStateStore.getState().setSelectedWorkspaceId(workspaceId);
      stepBack();
      void navigate({ to: "/" });
    }

    // Undefined means that no project can be named: no conversation is on screen, or the cache
    // lacks it or its project. A conversation without a project gives NO_PROJECT_ID instead.
    function projectOnScreen(): string | undefined {
      const { conversationId } = (router.state.matches.at(-1)?.params ?? {}) as { conversationId?: string };
      if (!conversationId) return undefined;
      const conversation = queryClient.getQueryData<Conversation>(acpQueryKeys.conversation(conversationId));
      if (!conversation) return undefined;
      const { workspaceId } = conversation.extra;
      if (!workspaceId) return NO_PROJECT_ID;
      const projects = queryClient.getQueryData<Workspace[]>(acpQueryKeys.workspaces);
      // The id counts only while the cached list still holds that project.
      return projects?.find(({ id }) => id === workspaceId)?.id;
    }

    return {
      openConversation(id) {
        stepBack();
        void navigate({ to: "/conversation/$conversationId", params: { conversationId: id } });
      },
      newConversation: () => newConversationIn(projectOnScreen()),
      newConversationIn,
      openSettings() {
        stepBack();
        void navigate({ to: "/setting" });
      },
    };
  }, [navigate, router, queryClient, stepBack]);
}
