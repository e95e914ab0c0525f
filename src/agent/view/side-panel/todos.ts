import type { ConversationMessage } from "#service-api/messages.ts";
import { isPlanToolCall } from "#transcript/plan.ts";
import { readTodos, type Todo } from "../tool-calls/todos.ts";

const NO_TODOS: Todo[] = [];

/** The todos of the plan that the agent has written last. */
export function deriveTodos(messages: readonly ConversationMessage[]): Todo[] {
  let latest: Record<string, unknown> | undefined;
  let writtenAt = 0;
  for (const message of messages) {
    if (!isPlanToolCall(message) || message.updatedAt < writtenAt) continue;
    latest = message.raw;
    writtenAt = message.updatedAt;
  }
  return readTodos(latest?.rawInput) ?? NO_TODOS;
}
