import type { ConversationMessage } from "#service-api/messages.ts";
import { appendMessageChunk } from "./message-chunk.ts";
import {
  applyEdit,
  type FoldContext,
  type FoldResult,
  type MessageEdit,
  type MessageState,
} from "./message-state.ts";
import { upsertPlan } from "./plan.ts";
import { upsertToolCall } from "./tool-call.ts";
import { isPlainObject } from "./values.ts";

/** Folds one report of an agent into a transcript that others may hold too: the list is copied, never changed. */
export function applySessionUpdate(state: MessageState, update: unknown, context: FoldContext): FoldResult {
  return applyEdit(state, sessionUpdateEdit(state.messages, update, context));
}

/**
 * The same for a list that nobody else holds. It writes into the list and returns the entry that it wrote, so that a
 * flood of small pieces costs the same in a long conversation as in a short one.
 */
export function foldSessionUpdate(
  messages: ConversationMessage[],
  update: unknown,
  context: FoldContext,
): ConversationMessage | undefined {
  const edit = sessionUpdateEdit(messages, update, context);
  if (edit) messages[edit.index] = edit.message;
  return edit?.message;
}

type EditRule = (
  messages: readonly ConversationMessage[],
  update: Record<string, unknown>,
  context: FoldContext,
) => MessageEdit | undefined;

/** Every other kind leaves the transcript alone. */
const EDIT_RULES = new Map<unknown, EditRule>([
  [
    "agent_message_chunk",
    (messages, update, context) => appendMessageChunk(messages, update, "assistant", context),
  ],
  [
    "agent_thought_chunk",
    (messages, update, context) => appendMessageChunk(messages, update, "thinking", context),
  ],
  ["tool_call", upsertToolCall],
  ["tool_call_update", upsertToolCall],
  ["plan", upsertPlan],
]);

function sessionUpdateEdit(
  messages: readonly ConversationMessage[],
  update: unknown,
  context: FoldContext,
): MessageEdit | undefined {
  if (!isPlainObject(update)) return undefined;
  return EDIT_RULES.get(update.sessionUpdate)?.(messages, update, context);
}
