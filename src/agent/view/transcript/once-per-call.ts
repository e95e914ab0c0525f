import type { ToolCallMessage } from "#service-api/messages.ts";

/**
 * Keeps what has been read from a tool call. Lists of a whole conversation are made again and again while one call
 * changes, and a changed call is another object.
 */
export function oncePerCall<T>(read: (call: ToolCallMessage) => T): (call: ToolCallMessage) => T {
  const known = new WeakMap<ToolCallMessage, { answer: T }>();
  return (call) => {
    const found = known.get(call) ?? { answer: read(call) };
    known.set(call, found);
    return found.answer;
  };
}
