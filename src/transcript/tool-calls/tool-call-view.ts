import { readHarnessMeta, readTerminalOutputData } from "../harness-meta.ts";
import { isPlainObject, nonEmptyString } from "../values.ts";
import { isCommandLine, pickString, type ToolCallContent, type ToolCallView } from "./readers.ts";
import { isWebSearchResult } from "./web-search.ts";

/** Brings the tool calls of all agents into one shape. */
export function toToolCallView(call: Record<string, unknown>): ToolCallView {
  const title = nonEmptyString(call.title);
  const content = Array.isArray(call.content)
    ? (call.content.filter(isPlainObject) as unknown as ToolCallContent[])
    : undefined;
  return {
    kind: isWebSearchResult(title, content) ? "search" : kindOf(call),
    status: nonEmptyString(call.status),
    title,
    content,
    rawInput: call.rawInput ?? undefined,
    locations: Array.isArray(call.locations)
      ? call.locations.filter((place) => isPlainObject(place) && typeof place.path === "string")
      : undefined,
    toolCallId: nonEmptyString(call.toolCallId) ?? "",
    toolName: readHarnessMeta(call, "claudeCode", "toolName"),
    terminalOutput: readTerminalOutputData(call) ?? pickString(call.rawOutput, ["formatted_output"]),
  };
}

/** Codex does everything by commands, and calls those that list or search a search. */
function kindOf({ kind, rawInput }: Record<string, unknown>): string {
  return kind === "search" && isCommandLine(rawInput) ? "execute" : (nonEmptyString(kind) ?? "other");
}
