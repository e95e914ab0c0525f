import { useSyncExternalStore } from "react";
import type { ConversationMessage } from "#service-api/messages.ts";
import { useMessageStore } from "./message-store.ts";

const LOOK_EVERY_MS = 100;

/**
 * What `read` makes of a transcript, for whatever stands beside the conversation. It looks some times a second, since an
 * answer changes the transcript with every word. As long as nothing has changed for `read`, it must answer the same value.
 */
export function useGlance<T>(
  conversationId: string,
  read: (messages: readonly ConversationMessage[]) => T,
): T {
  return useSyncExternalStore(followSlowly, () =>
    read(useMessageStore.getState().getMessages(conversationId)),
  );
}

/** Picks messages, and answers the same list again for as long as it would hold the same ones. */
export function rememberPicked<T extends ConversationMessage>(
  pick: (messages: readonly ConversationMessage[]) => T[],
): (messages: readonly ConversationMessage[]) => T[] {
  let known: T[] = [];
  return (messages) => {
    const picked = pick(messages);
    const isSame = picked.length === known.length && picked.every((each, index) => each === known[index]);
    if (!isSame) known = picked;
    return known;
  };
}

function followSlowly(look: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lookedAt = 0;
  const stop = useMessageStore.subscribe(() => {
    timer ??= setTimeout(
      () => {
        timer = undefined;
        lookedAt = performance.now();
        look();
      },
      lookedAt + LOOK_EVERY_MS - performance.now(),
    );
  });
  return () => {
    stop();
    clearTimeout(timer);
  };
}
