import type { ConversationMessage } from "#service-api/messages.ts";
import { isPlanToolCall } from "#transcript/plan.ts";
import { readTodos, type Todo } from "#transcript/tool-calls/todos.ts";

const NO_TODOS: Todo[] = [];

/** The todos that the agent has written last, as its plan or by a tool of its own. */
export function deriveTodos(messages: readonly ConversationMessage[]): Todo[] {
  let latest: Todo[] | undefined;
  let writtenAt = 0;
  for (const message of messages) {
    if (message.type !== "tool_call" || message.updatedAt < writtenAt) continue;
    const todos = readTodos(message.raw.rawInput);
    if (!todos && !isPlanToolCall(message)) continue;
    latest = todos;
    writtenAt = message.updatedAt;
  }
  return latest ?? NO_TODOS;
}
