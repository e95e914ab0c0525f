import { useTranslation } from "react-i18next";
import type { PendingQueueItem } from "#service-api/conversations.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { useAcpTransport } from "#service-client/client-context.ts";
import { toast } from "#ui/toast.tsx";
import { steeringStarted } from "../../events/conversation-state.ts";

/**
 * What can be done with prompts that wait for the running turn. Nothing changes here: the service tells every window what
 * waits and what the agent has heard.
 */
export function usePendingQueue(conversationId: string) {
  const { t } = useTranslation("agent");
  const { enqueuePendingMessage, steerPendingMessage, deletePendingMessage } = useAcpTransport();

  /** Answers whether it has worked. */
  async function tellFailure(change: Promise<unknown>, textKey: string): Promise<boolean> {
    try {
      await change;
      return true;
    } catch (error) {
      toast.error(getErrorMessage(error) ?? t(textKey));
      return false;
    }
  }

  return {
    enqueue: (message: Omit<PendingQueueItem, "id">) =>
      tellFailure(enqueuePendingMessage(conversationId, message), "chat.queueFailed"),
    async steer(itemId: string) {
      const steeringEnded = steeringStarted(itemId);
      await tellFailure(steerPendingMessage(conversationId, itemId), "chat.steerFailed");
      steeringEnded();
    },
    withdraw: (itemId: string) =>
      tellFailure(deletePendingMessage(conversationId, itemId), "chat.queueDeleteFailed"),
  };
}
