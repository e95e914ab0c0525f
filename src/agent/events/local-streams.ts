interface LocalStreams {
  open: number;
  /** How many there have been; tells one turn from the next. */
  started: number;
  /** On the clock of `performance.now`. */
  lastEndedAt: number;
}

const streamsByConversation = new Map<string, LocalStreams>();

export function localStreamsOf(conversationId: string): Readonly<LocalStreams> {
  return streamsByConversation.get(conversationId) ?? { open: 0, started: 0, lastEndedAt: -Infinity };
}

/** Whether this window itself streams a turn of the conversation and so has every update first-hand. */
export function hasLocalStream(conversationId: string): boolean {
  return localStreamsOf(conversationId).open > 0;
}

/** Notes such a stream. The answer ends the note. */
export function acquireLocalStream(conversationId: string): () => void {
  const streams: LocalStreams = localStreamsOf(conversationId);
  streamsByConversation.set(conversationId, streams);
  streams.open++;
  streams.started++;
  let isHeld = true;
  return () => {
    if (!isHeld) return;
    isHeld = false;
    streams.open--;
    streams.lastEndedAt = performance.now();
  };
}

/** For one that brought no turn: what is told from now on belongs to another window's. */
export function forgetLastStream(conversationId: string): void {
  const streams = streamsByConversation.get(conversationId);
  if (streams) streams.lastEndedAt = -Infinity;
}
