import type { ConversationStatus } from "#service-api/conversations.ts";
import { useConversation } from "#service-client/queries/conversations.ts";
import { hasLocalStream } from "../events/local-streams.ts";
import { useConversationStatusStore } from "../stores/conversation-status-store.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";

/**
 * Whether a turn is going on. A window knows that best of a turn that it streams itself; of any other turn the service
 * has the last word.
 */
export function deriveProcessingState({
  isProcessing,
  serverStatus,
  hasLocalStream,
}: {
  isProcessing: boolean;
  serverStatus?: ConversationStatus;
  hasLocalStream: boolean;
}): { serverSettled: boolean; effectiveProcessing: boolean } {
  const serverSettled = !hasLocalStream && (serverStatus === "interrupted" || serverStatus === "failed");
  const runsElsewhere = !hasLocalStream && serverStatus === "running";
  return { serverSettled, effectiveProcessing: (isProcessing || runsElsewhere) && !serverSettled };
}

export function useProcessingState(conversationId: string) {
  const isProcessing = useAcpRuntimeStore((state) => state.getRuntime(conversationId).isProcessing);
  const reported = useConversationStatusStore((state) => state.statusByConversation[conversationId]);
  const { data: conversation } = useConversation(conversationId);
  return deriveProcessingState({
    isProcessing,
    serverStatus: reported ?? conversation?.status,
    hasLocalStream: hasLocalStream(conversationId),
  });
}
