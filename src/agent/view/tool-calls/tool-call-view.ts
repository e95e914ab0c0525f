/*
 * Turns a raw tool call, whose fields may be missing or of the wrong type, into the view that
 * presenters and edited files are read from. Malformed entries are dropped from lists, and a list
 * that isn't an array becomes undefined.
 */
import { readHarnessMeta, readTerminalOutputData } from "#transcript/harness-meta.ts";
import { isPlainObject, nonEmptyString } from "#transcript/values.ts";
import type { ToolCallContent, ToolCallView } from "./readers.ts";
import { isWebSearchResult } from "./web-search.ts";

/** Brings the tool calls of all agents into one shape. */
export function toToolCallView(call: Record<string, unknown>): ToolCallView {
  const title = nonEmptyString(call.title);
  const content = Array.isArray(call.content)
    ? (call.content.filter(isPlainObject) as unknown as ToolCallContent[])
    : undefined;
  // What looks like a web search result becomes "search" below, whatever kind the agent gave.
  const kind = nonEmptyString(call.kind) ?? "other";
  return {
    kind: isWebSearchResult(title, content) ? "search" : kind,
    status: nonEmptyString(call.status),
    title,
    content,
    rawInput: call.rawInput ?? undefined,
    locations: Array.isArray(call.locations)
      ? call.locations.filter((place) => isPlainObject(place) && typeof place.path === "string")
      : undefined,
    toolCallId: nonEmptyString(call.toolCallId) ?? "",
    toolName: readHarnessMeta(call, "claudeCode", "toolName"),
    terminalOutput: readTerminalOutputData(call),
  };
}
