/*
 * Turns the flat list of messages into a tree, in which entries that name a tool call as their
 * parent hang under it, and flattens such a tree again. The small readers let callers treat both
 * kinds of node alike.
 */
import type { ConversationMessage, ToolCallMessage } from "#service-api/messages.ts";
import { parentToolUseIdOf } from "#transcript/message-readers.ts";

/** A tool call with everything that came about inside it. */
export interface ToolCallNode {
  message: ToolCallMessage;
  children: TranscriptNode[];
}

export type TranscriptNode = ToolCallNode | ConversationMessage;

/**
 * Messages have a type field and nodes don't; giving ToolCallNode one would break this test.
 */
export function isToolCallNode(node: TranscriptNode): node is ToolCallNode {
  return !("type" in node);
}

export function messageOf(node: TranscriptNode): ConversationMessage {
  return isToolCallNode(node) ? node.message : node;
}

export function nodeKey(node: TranscriptNode): string {
  return messageOf(node).id;
}

/** Places each entry under the tool call that it names, wherever in the list that stands. */
export function buildToolCallTree(messages: readonly ConversationMessage[]): TranscriptNode[] {
  const calls = new Map<string, ToolCallNode>();
  // All calls are registered first, so that a child listed before its parent still finds it.
  for (const message of messages) {
    if (message.type === "tool_call") calls.set(message.toolCallId, { message, children: [] });
  }
  const top: TranscriptNode[] = [];
  for (const message of messages) {
    const own = message.type === "tool_call" ? calls.get(message.toolCallId) : undefined;
    const parent = calls.get(parentToolUseIdOf(message) ?? "");
    // An entry with an unknown parent, or a call naming itself, goes to the top level.
    (parent && parent !== own ? parent.children : top).push(own ?? message);
  }
  return top;
}

/**
 * Depth first: a call comes directly before its descendants.
 */
export function flattenNodes(nodes: readonly TranscriptNode[]): ConversationMessage[] {
  return nodes.flatMap((node) =>
    isToolCallNode(node) ? [node.message, ...flattenNodes(node.children)] : [node],
  );
}
