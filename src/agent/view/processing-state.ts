import type { ConversationStatus } from "#service-api/conversations.ts";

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
