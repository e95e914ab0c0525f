import { useState } from "react";
import type { SubAgentFleetItem } from "#service-api/conversations.ts";
import type { ConversationMessage } from "#service-api/messages.ts";
import { turnOutcome } from "#transcript/message-readers.ts";
import type { Todo } from "#transcript/tool-calls/todos.ts";
import { findTurnAnswer } from "#transcript/turn-end.ts";
import { useGlance } from "../../stores/glance.ts";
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

export function useConversationLists(conversationId: string): ConversationLists {
  const [read] = useState(rememberLists);
  return useGlance(conversationId, read);
}

/** Whether there is anything to list. */
export function useHasPanelContent(conversationId: string): boolean {
  const hasSubAgents = useSubAgentFleet(conversationId).length > 0;
  return useGlance(conversationId, hasAnythingToList) || hasSubAgents;
}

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

/** All lists are made of tool calls, so that answers change none of them. */
function rememberLists(): (messages: readonly ConversationMessage[]) => ConversationLists {
  let known: ConversationMessage[] = [];
  let lists = listsOf(known);
  return (messages) => {
    const calls = messages.filter(({ type }) => type === "tool_call");
    if (calls.length !== known.length || calls.some((call, index) => call !== known[index])) {
      known = calls;
      lists = listsOf(calls);
    }
    return lists;
  };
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
  return messages.some(
    (message) =>
      message.type === "tool_call" && Object.values(listsOf([message])).some((list) => list.length > 0),
  );
}

function wasStopped(messages: readonly ConversationMessage[]): boolean {
  const answer = messages[findTurnAnswer(messages)];
  const outcome = answer?.type === "assistant" && turnOutcome(answer);
  return outcome === "interrupted" || outcome === "failed";
}
