import type { AssistantMessage, ConversationMessage, UserMessage } from "#service-api/messages.ts";
import { turnOutcome } from "#transcript/message-readers.ts";
import { isPlanToolCall } from "#transcript/plan.ts";
import { awaitsUser } from "../../stores/message-store.ts";
import { buildToolCallTree, isToolCallNode, nodeKey, type TranscriptNode } from "./tool-call-tree.ts";

/** A prompt and what followed from it. */
export interface Turn {
  /** Absent for what stands before the first prompt. */
  lead?: UserMessage;
  body: TranscriptNode[];
}

/** Leaves out what stands elsewhere: the plan in the side panel, open requests over the composer. */
export function groupIntoTurns(messages: readonly ConversationMessage[]): Turn[] {
  const turns: Turn[] = [];
  const shown = messages.filter((message) => !isPlanToolCall(message) && !awaitsUser(message));
  for (const node of buildToolCallTree(shown)) {
    if (!isToolCallNode(node) && node.type === "user") turns.push({ lead: node, body: [] });
    else if (turns.length === 0) turns.push({ body: [node] });
    else turns.at(-1)?.body.push(node);
  }
  return turns;
}

/** Index of the answer that a finished turn shows openly; the steps that led to it fold away. */
export function finalAnswerIndex(body: readonly TranscriptNode[]): number {
  const tests: ((answer: AssistantMessage) => boolean)[] = [
    (answer) => Boolean(answer.isFinal) && isMeaningful(answer),
    isMeaningful,
    (answer) => Boolean(answer.isFinal),
    () => true,
  ];
  for (const test of tests) {
    const index = body.findLastIndex((node) => isAnswer(node) && test(node));
    if (index >= 0) return index;
  }
  return -1;
}

function isAnswer(node: TranscriptNode): node is AssistantMessage {
  return !isToolCallNode(node) && node.type === "assistant";
}

function isMeaningful(answer: AssistantMessage): boolean {
  return endedBadly(answer) || answer.content.trim() !== "";
}

export function endedBadly(answer: AssistantMessage): boolean {
  const outcome = turnOutcome(answer);
  return outcome === "interrupted" || outcome === "failed";
}

/** Only the last answer that ended badly says so. */
export function stopHintKey(body: readonly TranscriptNode[]): string | undefined {
  const stopped = body.findLast((node) => isAnswer(node) && endedBadly(node));
  return stopped && nodeKey(stopped);
}
