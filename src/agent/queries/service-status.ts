import type { QueryClient } from "@tanstack/react-query";
import type { Conversation, ConversationStatus } from "#service-api/conversations.ts";
import { acpQueryKeys } from "#service-client/queries/query-keys.ts";
import { useConversationStatusStore } from "../stores/conversation-status-store.ts";

/** The newest that this window knows: what the service reported, else what the loaded record says. */
export function serviceStatus(
  queryClient: QueryClient,
  conversationId: string,
): ConversationStatus | undefined {
  return (
    useConversationStatusStore.getState().statusByConversation[conversationId] ??
    queryClient.getQueryData<Conversation>(acpQueryKeys.conversation(conversationId))?.status
  );
}

/** Whether the service says that no turn is going on. */
export function isAtRest(status: ConversationStatus | undefined): boolean {
  return status === "idle" || status === "failed" || status === "interrupted";
}
