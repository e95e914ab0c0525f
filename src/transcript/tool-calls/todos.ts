import { isPlainObject, nonEmptyString } from "../values.ts";
import { contentText, type ToolCallContent } from "./readers.ts";

export interface Todo {
  content: string;
  status: "pending" | "in_progress" | "completed";
}

/** The todo list that a call writes: in its input, or as JSON in its answer. */
export function readTodos(rawInput: unknown, content?: ToolCallContent[]): Todo[] | undefined {
  const told = isPlainObject(rawInput) ? normaliseTodos(rawInput.todos) : undefined;
  if (told || !content) return told;
  try {
    return normaliseTodos(JSON.parse(contentText(content) ?? ""));
  } catch {
    return undefined;
  }
}

function normaliseTodos(value: unknown): Todo[] | undefined {
  if (!Array.isArray(value)) return undefined;
  const todos = value.filter(isPlainObject).flatMap((entry): Todo[] => {
    const content = nonEmptyString(entry.content);
    if (!content) return [];
    const known = entry.status === "in_progress" || entry.status === "completed";
    // An unknown status doesn't cost the entry: "done" or a missing one becomes "pending".
    return [{ content, status: known ? (entry.status as Todo["status"]) : "pending" }];
  });
  return todos.length > 0 ? todos : undefined;
}
