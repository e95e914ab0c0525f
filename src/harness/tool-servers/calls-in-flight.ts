/** An agent cancels a call with another request, which names only the call's id. */
export class CallsInFlight {
  readonly #calls = new Map<string, () => void>();

  /** Answers what to call when the call is over. */
  add(conversationId: string, requestId: unknown, cancel: () => void): () => void {
    const key = keyOf(conversationId, requestId);
    this.#calls.set(key, cancel);
    return () => {
      if (this.#calls.get(key) === cancel) this.#calls.delete(key);
    };
  }

  cancel(conversationId: string, requestId: unknown): void {
    this.#calls.get(keyOf(conversationId, requestId))?.();
  }
}

function keyOf(conversationId: string, requestId: unknown): string {
  return JSON.stringify([conversationId, String(requestId)]);
}
