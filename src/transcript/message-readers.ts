import type {
  AssistantMessage,
  ConversationMessage,
  ThinkingMessage,
  ToolCallMessage,
} from "#service-api/messages.ts";
import { readParentToolUseId } from "./harness-meta.ts";
import { findLastIndex } from "./message-state.ts";

export const SETTLED_TOOL_STATUSES: readonly unknown[] = ["completed", "failed"];

/** Ends that somebody or something outside the agent caused. */
export const INTERRUPTED_STOP_REASONS: readonly string[] = ["user_cancel", "timeout", "disconnect"];

export function hasTextContent(message: ConversationMessage): message is AssistantMessage | ThinkingMessage {
  return (message.type === "assistant" || message.type === "thinking") && "content" in message;
}

export function isToolCallMessage(message: ConversationMessage): message is ToolCallMessage {
  return message.type === "tool_call" && "toolCallId" in message;
}

/** Whether nothing more is expected for this entry. */
export function isMessageSettled(message: ConversationMessage): boolean {
  if (message.type === "tool_call") return SETTLED_TOOL_STATUSES.includes(message.status);
  if (message.type === "assistant" || message.type === "thinking") return message.status === "completed";
  return true;
}

/** How the turn of this answer ended; undefined while it hasn't. */
export function turnOutcome(
  message: Pick<AssistantMessage, "status" | "stopReason">,
): "completed" | "interrupted" | "failed" | undefined {
  if (message.status !== "completed") return undefined;
  if (!message.stopReason) return "completed";
  return INTERRUPTED_STOP_REASONS.includes(message.stopReason) ? "interrupted" : "failed";
}

/** The tool call inside which this entry came about. */
export function parentToolUseIdOf(message: ConversationMessage): string | undefined {
  if (message.type === "tool_call") return readParentToolUseId(message.raw);
  return hasTextContent(message) ? message.parentToolUseId : undefined;
}

/** Index of the last answer that the agent itself gave, not one of its sub-agents; -1 when there is none. */
export function findLastTopLevelAssistant(messages: readonly ConversationMessage[]): number {
  return findLastIndex(messages, isTopLevelAssistant);
}

export function isTopLevelAssistant(message: ConversationMessage): message is AssistantMessage {
  return message.type === "assistant" && !parentToolUseIdOf(message);
}
