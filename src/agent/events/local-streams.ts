const streamsByConversation = new Map<string, number>();

/** Whether this window itself streams a turn of the conversation and so has every update first-hand. */
export function hasLocalStream(conversationId: string): boolean {
  return streamsByConversation.has(conversationId);
}

/** Notes such a stream. The answer ends the note. */
export function acquireLocalStream(conversationId: string): () => void {
  const change = (by: number) => {
    const count = (streamsByConversation.get(conversationId) ?? 0) + by;
    if (count > 0) streamsByConversation.set(conversationId, count);
    else streamsByConversation.delete(conversationId);
  };
  change(1);
  let isHeld = true;
  return () => {
    if (isHeld) change(-1);
    isHeld = false;
  };
}
