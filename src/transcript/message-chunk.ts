import type { AssistantMessage, ConversationMessage, ThinkingMessage } from "#service-api/messages.ts";
import { readParentToolUseId } from "./harness-meta.ts";
import { hasTextContent, parentToolUseIdOf } from "./message-readers.ts";
import { type FoldContext, findLastIndex, freeMessageId, type MessageEdit } from "./message-state.ts";
import { isPlanToolCall } from "./plan.ts";
import { isPlainObject, nonEmptyString } from "./values.ts";

type TextType = "assistant" | "thinking";

export function appendMessageChunk(
  messages: readonly ConversationMessage[],
  update: Record<string, unknown>,
  type: TextType,
  context: FoldContext,
): MessageEdit | undefined {
  const text = textOfContentBlock(update.content);
  const parentToolUseId = readParentToolUseId(update);
  const messageId = nonEmptyString(update.messageId);
  const id = messageId && messageId + idSuffix(type);
  const index = id
    ? findLastIndex(messages, (message) => message.id === id && message.type === type)
    : lastTextIndex(messages, type, parentToolUseId);
  const target = messages[index];
  const now = context.now();
  if (target) {
    if (!hasTextContent(target)) return undefined;
    const message: AssistantMessage | ThinkingMessage = {
      ...target,
      content: target.content + text,
      status: "streaming",
      updatedAt: now,
    };
    if (!target.parentToolUseId && parentToolUseId) message.parentToolUseId = parentToolUseId;
    return { index, message };
  }
  return {
    index: messages.length,
    message: {
      id: id ?? uniqueMessageId(messages, type, context.turnId),
      type,
      content: text,
      status: "streaming",
      turnId: context.turnId,
      createdAt: now,
      updatedAt: now,
      ...(parentToolUseId && { parentToolUseId }),
    },
  };
}

/**
 * Agents that don't name their messages mean the one they are writing: the last entry, if it is of this type. The plan
 * stands beside the text and doesn't interrupt it. What a sub-agent says and what the agent itself says never join.
 */
function lastTextIndex(
  messages: readonly ConversationMessage[],
  type: TextType,
  parentToolUseId: string | undefined,
): number {
  const index = findLastIndex(messages, (message) => !isPlanToolCall(message));
  const last = messages[index];
  return last?.type === type && parentToolUseIdOf(last) === parentToolUseId ? index : -1;
}

export function uniqueMessageId(
  messages: readonly ConversationMessage[],
  type: string,
  turnId: string,
): string {
  return freeMessageId(messages, `${type}-${turnId}`, idSuffix(type));
}

/** An agent may give its thoughts and its answer the same id. */
function idSuffix(type: string): string {
  return type === "thinking" ? "-thinking" : "";
}

export function textOfContentBlock(block: unknown): string {
  return (isPlainObject(block) && block.type === "text" && nonEmptyString(block.text)) || "";
}
