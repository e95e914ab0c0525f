import type { FailureValues } from "#service-api/failures.ts";
import type { AssistantMessage, ConversationMessage } from "#service-api/messages.ts";
import {
  hasTextContent,
  isMessageSettled,
  isToolCallMessage,
  isTopLevelAssistant,
} from "./message-readers.ts";
import { type FoldContext, findLastIndex, freeMessageId } from "./message-state.ts";
import { isPlanToolCall } from "./plan.ts";
import { isPlainObject, pickFields } from "./values.ts";

export interface TurnFailure {
  stopReason?: string;
  /** What the agent said went wrong. */
  error?: string;
  errorKind?: string;
  errorCode?: string;
  errorValues?: FailureValues;
}

/** The failure that an event or an error tells of; whatever else it holds is left out. */
export function readTurnFailure({ errorValues, ...record }: Record<string, unknown>): TurnFailure {
  return {
    ...pickFields(record, ["stopReason", "error", "errorKind", "errorCode"], []),
    ...(isPlainObject(errorValues) && { errorValues: errorValues as FailureValues }),
  };
}

type TurnEndContext = Pick<FoldContext, "turnId" | "now">;

/** What the transcript remembers of the ends that an agent reports. Those missing here are good ends. */
const STOP_REASON_OF_RESPONSE: Readonly<Record<string, string>> = {
  cancelled: "user_cancel",
  max_tokens: "unknown",
  max_turn_requests: "unknown",
  refusal: "unknown",
};

/** Leaves the transcript as it stays after the agent has answered the prompt. */
export function finishTurn(
  messages: readonly ConversationMessage[],
  responseStopReason: string,
  context: TurnEndContext,
): ConversationMessage[] {
  const stopReason = STOP_REASON_OF_RESPONSE[responseStopReason];
  if (stopReason === "user_cancel") return interruptTurn(messages, context);
  if (stopReason) return failTurn(messages, { stopReason }, context);
  const settled = completeTexts(messages);
  const answer = findTurnAnswer(settled);
  if (answer >= 0) settled[answer] = { ...(settled[answer] as AssistantMessage), isFinal: true };
  return settled;
}

export function interruptTurn(
  messages: readonly ConversationMessage[],
  context: TurnEndContext,
): ConversationMessage[] {
  return markAnswer(messages, { stopReason: "user_cancel" }, "assistant-interrupted", context);
}

export function failTurn(
  messages: readonly ConversationMessage[],
  failure: TurnFailure,
  context: TurnEndContext,
): ConversationMessage[] {
  return markAnswer(messages, failure, `assistant-failed-${context.now()}`, context);
}

/**
 * Index of the answer that the agent has given to the last prompt; -1 when it has given none. An earlier answer doesn't
 * count: it has nothing to do with how this turn ended.
 */
export function findTurnAnswer(messages: readonly ConversationMessage[]): number {
  const index = findLastIndex(messages, (message) => message.type === "user" || isTopLevelAssistant(message));
  return messages[index]?.type === "assistant" ? index : -1;
}

/** A turn that ended early shows it on its answer, and on an empty one when it got to none. */
function markAnswer(
  messages: readonly ConversationMessage[],
  failure: TurnFailure,
  idWhenMissing: string,
  { turnId, now }: TurnEndContext,
): ConversationMessage[] {
  const settled = settleToolCalls(completeTexts(messages));
  const index = findTurnAnswer(settled);
  const time = now();
  const answer = settled[index] ?? {
    id: freeMessageId(settled, idWhenMissing),
    type: "assistant",
    content: "",
    turnId,
    createdAt: time,
  };
  settled[index < 0 ? settled.length : index] = {
    ...(answer as AssistantMessage),
    status: "completed",
    isFinal: true,
    updatedAt: time,
    ...readTurnFailure({ ...failure }),
  };
  return settled;
}

function completeTexts(messages: readonly ConversationMessage[]): ConversationMessage[] {
  return messages.map((message) =>
    hasTextContent(message) && !isMessageSettled(message) ? { ...message, status: "completed" } : message,
  );
}

/** Nobody will report on an open tool call any more. The plan wasn't an action that could fail. */
export function settleToolCalls(messages: readonly ConversationMessage[]): ConversationMessage[] {
  return messages.map((message) => {
    if (!isToolCallMessage(message) || isMessageSettled(message)) return message;
    const status = isPlanToolCall(message) ? "completed" : "failed";
    return { ...message, status, raw: { ...message.raw, status } };
  });
}
