import { useMemo, useState } from "react";
import type { SubAgentFleetItem } from "#service-api/conversations.ts";
import type { ConversationMessage } from "#service-api/messages.ts";
import { turnOutcome } from "#transcript/message-readers.ts";
import type { Todo } from "#transcript/tool-calls/todos.ts";
import { findTurnAnswer } from "#transcript/turn-end.ts";
import { rememberPicked, useGlance } from "../../stores/glance.ts";
import { useAcpRuntimeStore } from "../../stores/runtime-store.ts";
import { deriveOutputs, type OutputItem } from "../transcript/outputs.ts";
import { deriveReferences, deriveSkills, type Reference, type SkillUse } from "../transcript/references.ts";
import { deriveTodos } from "./todos.ts";

/** What a whole conversation comes to. */
export interface ConversationLists {
  todos: Todo[];
  outputs: OutputItem[];
  skills: SkillUse[];
  references: Reference[];
}

/** All lists are made of tool calls, so that answers change none of them. */
export function useConversationLists(conversationId: string): ConversationLists {
  // The lazy initialiser runs once per mounted component, so each render hands useGlance the same
  // reader. A reader built inline would be a new function on every render.
  const [readCalls] = useState(() => rememberPicked((messages) => messages.filter(isToolCall)));
  const calls = useGlance(conversationId, readCalls);
  return useMemo(() => listsOf(calls), [calls]);
}

function isToolCall(message: ConversationMessage): boolean {
  return message.type === "tool_call";
}

/** Whether there is anything to list. */
export function useHasPanelContent(conversationId: string): boolean {
  const hasSubAgents = useSubAgentFleet(conversationId).length > 0;
  return useGlance(conversationId, hasAnythingToList) || hasSubAgents;
}

/**
 * One shared array, so that the selector returns the same reference whenever a conversation has no
 * fleet. A fresh [] would differ from the last one on each call.
 */
const NO_SUB_AGENTS: SubAgentFleetItem[] = [];

export function useSubAgentFleet(conversationId: string | undefined): SubAgentFleetItem[] {
  return useAcpRuntimeStore(
    (state) => state.subAgentFleetByConversation[conversationId ?? ""] ?? NO_SUB_AGENTS,
  );
}

/** Whether the last turn was stopped or has failed, and so left its work where it was. */
export function useWasStopped(conversationId: string): boolean {
  return useGlance(conversationId, wasStopped);
}

function listsOf(messages: readonly ConversationMessage[]): ConversationLists {
  return {
    todos: deriveTodos(messages),
    outputs: deriveOutputs(messages),
    skills: deriveSkills(messages),
    references: deriveReferences(messages),
  };
}

function hasAnythingToList(messages: readonly ConversationMessage[]): boolean {
  // Tests one call at a time, so the search ends at the first that yields an entry, without
  // deriving the lists of the whole conversation.
  return messages.some(
    (message) => isToolCall(message) && Object.values(listsOf([message])).some((list) => list.length > 0),
  );
}

function wasStopped(messages: readonly ConversationMessage[]): boolean {
  // When the index found lies outside the array, answer is undefined and the result is false.
  const answer = messages[findTurnAnswer(messages)];
  const outcome = answer?.type === "assistant" && turnOutcome(answer);
  return outcome === "interrupted" || outcome === "failed";
}
