import type { ConversationMessage } from "#service-api/messages.ts";
import { TASK_TOOL_NAMES } from "#transcript/agent-tools.ts";
import { isPlanToolCall } from "#transcript/plan.ts";
import { pickString } from "#transcript/tool-calls/readers.ts";
import { readTodos, type Todo } from "#transcript/tool-calls/todos.ts";

const NO_TODOS: Todo[] = [];

/**
 * The todos that the agent has written last, as its plan or by a tool of its own, and after them the tasks that it is
 * about to add.
 */
export function deriveTodos(messages: readonly ConversationMessage[]): Todo[] {
  let latest = NO_TODOS;
  let writtenAt = 0;
  const added: Todo[] = [];
  for (const message of messages) {
    if (message.type !== "tool_call") continue;
    const { raw, updatedAt } = message;
    if (raw.title === TASK_TOOL_NAMES.create && raw.status !== "completed" && raw.status !== "failed") {
      const content = pickString(raw.rawInput, ["subject"]);
      if (content) added.push({ content, status: "pending" });
    }
    if (updatedAt < writtenAt) continue;
    const todos = readTodos(raw.rawInput);
    if (!todos && !isPlanToolCall(message)) continue;
    latest = todos ?? NO_TODOS;
    writtenAt = updatedAt;
  }
  const unknown = added.filter(({ content }) => !latest.some((todo) => todo.content === content));
  return unknown.length > 0 ? [...latest, ...unknown] : latest;
}
