import type { ConversationMessage } from "#service-api/messages.ts";

export interface MessageState {
  messages: ConversationMessage[];
}

export interface FoldContext {
  /** The running turn, or the conversation's id where nobody knows it. */
  turnId: string;
  now: () => number;
  /** Brings back a tool call that is not in the list. */
  hydrate?: (messageId: string) => ConversationMessage | undefined;
}

export interface FoldResult {
  state: MessageState;
  /** Ids of the entries written, at most one. Empty means that the state is the very one that was given. */
  changed: string[];
}

/** What an update does to the list: one entry is replaced, or appended when the index is the list's length. */
export interface MessageEdit {
  index: number;
  message: ConversationMessage;
}

export function createMessageState(messages: ConversationMessage[] = []): MessageState {
  return { messages };
}

export function applyEdit(state: MessageState, edit: MessageEdit | undefined): FoldResult {
  if (!edit) return { state, changed: [] };
  return { state: replaceMessageAt(state, edit.index, edit.message), changed: [edit.message.id] };
}

export function replaceMessageAt(
  state: MessageState,
  index: number,
  message: ConversationMessage,
): MessageState {
  const messages = state.messages.slice();
  messages[index] = message;
  return { messages };
}

/** Looks from the end, where nearly everything that is looked for stands. */
export function findLastIndex<T>(list: readonly T[], test: (item: T) => boolean): number {
  return list.findLastIndex(test);
}

/** `id`, or with the first number behind it that makes it free. */
export function freeMessageId(messages: readonly ConversationMessage[], id: string, suffix = ""): string {
  const taken = new Set<string>();
  for (const message of messages) if (message.id.startsWith(id)) taken.add(message.id);
  let candidate = id + suffix;
  for (let n = 1; taken.has(candidate); n++) candidate = `${id}-${n}${suffix}`;
  return candidate;
}
