/**
 * Conversations whose queue or sub-agents are known better than their record tells: a record that loads late must not
 * put older data in the place of what a stream has brought.
 */
export const liveQueues = new Set<string>();
export const liveFleets = new Set<string>();

/** For a conversation that is no longer followed. */
export function clearLiveDataMarks(conversationId: string): void {
  liveQueues.delete(conversationId);
  liveFleets.delete(conversationId);
}
