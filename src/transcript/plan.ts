/*
 * Keeps a turn's plan in the transcript in the form of a tool call. upsertPlan cleans the reported
 * entries, looks for the plan by an id derived from the turn, and returns an edit that replaces or
 * appends it; the given list stays untouched.
 */
import type { ConversationMessage, ToolCallMessage } from "#service-api/messages.ts";
import { type FoldContext, findLastIndex, type MessageEdit } from "./message-state.ts";
import { toolCallMessageId } from "./tool-call.ts";
import { isPlainObject, nonEmptyString } from "./values.ts";

export const PLAN_TOOL_KIND = "plan";
export const PLAN_TOOL_TITLE = "plan";
export const PLAN_ENTRY_STATUSES = ["pending", "in_progress", "completed"] as const;
export const PLAN_ENTRY_PRIORITIES = ["high", "medium", "low"] as const;

export interface PlanEntry {
  content: string;
  status: (typeof PLAN_ENTRY_STATUSES)[number];
  priority: (typeof PLAN_ENTRY_PRIORITIES)[number];
}

/** An agent's plan stands in the transcript as a tool call of its own, one for each turn. */
export function isPlanToolCall(message: ConversationMessage): message is ToolCallMessage {
  return message.type === "tool_call" && message.kind === PLAN_TOOL_KIND;
}

/** The tool-call id of a turn's plan. */
export function planMessageId(turnId: string): string {
  return `plan-${turnId}`;
}

export function upsertPlan(
  messages: readonly ConversationMessage[],
  update: Record<string, unknown>,
  context: FoldContext,
): MessageEdit {
  const toolCallId = planMessageId(context.turnId);
  const rawInput = { todos: normalisePlanEntries(update.entries) };
  const index = findLastIndex(
    messages,
    (message) => isPlanToolCall(message) && message.toolCallId === toolCallId,
  );
  const plan = messages[index];
  const now = context.now();
  // With no plan yet the index is -1, so the lookup gives undefined and the code goes on to
  // append.
  if (plan?.type === "tool_call") {
    return { index, message: { ...plan, raw: { ...plan.raw, rawInput }, updatedAt: now } };
  }
  const call = { toolCallId, title: PLAN_TOOL_TITLE, status: "in_progress" };
  return {
    index: messages.length,
    message: {
      id: toolCallMessageId(toolCallId),
      type: "tool_call",
      ...call,
      kind: PLAN_TOOL_KIND,
      raw: { ...call, rawInput },
      turnId: context.turnId,
      createdAt: now,
      updatedAt: now,
    },
  };
}

/**
 * Anything but an array becomes an empty list, which also empties a plan already shown. Entries
 * without content are dropped; one with content "Test", status "done" and no priority becomes
 * pending and medium.
 */
export function normalisePlanEntries(entries: unknown): PlanEntry[] {
  if (!Array.isArray(entries)) return [];
  return entries.filter(isPlainObject).flatMap((entry) => {
    const content = nonEmptyString(entry.content);
    return content
      ? [
          {
            content,
            status: oneOf(PLAN_ENTRY_STATUSES, entry.status, "pending"),
            priority: oneOf(PLAN_ENTRY_PRIORITIES, entry.priority, "medium"),
          },
        ]
      : [];
  });
}

function oneOf<T>(allowed: readonly T[], value: unknown, fallback: T): T {
  // The match is exact, so "High" takes the fallback too.
  return allowed.includes(value as T) ? (value as T) : fallback;
}
