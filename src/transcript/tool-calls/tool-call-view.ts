import { readHarnessMeta, readTerminalOutputData } from "../harness-meta.ts";
import { isPlainObject, nonEmptyString } from "../values.ts";
import { isCommandLine, pickPath, pickString, type ToolCallContent, type ToolCallView } from "./readers.ts";
import { piecesOfPatch } from "./unified-patch.ts";
import { isWebSearchResult } from "./web-search.ts";

/** Brings the tool calls of all agents into one shape. */
export function toToolCallView(call: Record<string, unknown>): ToolCallView {
  const title = nonEmptyString(call.title);
  const content = contentOf(call);
  return {
    kind: isWebSearchResult(title, content) ? "search" : kindOf(call),
    status: nonEmptyString(call.status),
    title,
    content,
    rawInput: inputOf(call),
    locations: Array.isArray(call.locations)
      ? call.locations.filter((place) => isPlainObject(place) && typeof place.path === "string")
      : undefined,
    toolCallId: nonEmptyString(call.toolCallId) ?? "",
    // Claude Code tells the name in a place of its own, but asks for its user's word under the bare name.
    toolName:
      readHarnessMeta(call, "claudeCode", "toolName") ?? (title?.startsWith("mcp__") ? title : undefined),
    terminalOutput: readTerminalOutputData(call) ?? pickString(call.rawOutput, ["formatted_output"]),
  };
}

/** Codex does everything by commands, and calls those that list or search a search. */
function kindOf({ kind, rawInput }: Record<string, unknown>): string {
  return kind === "search" && isCommandLine(rawInput) ? "execute" : (nonEmptyString(kind) ?? "other");
}

/** Codex wraps what it gives to the tool of a server. */
function inputOf({ rawInput }: Record<string, unknown>): unknown {
  const isWrapped = isPlainObject(rawInput) && rawInput.server && rawInput.tool && rawInput.arguments;
  return (isWrapped ? rawInput.arguments : rawInput) ?? undefined;
}

function contentOf(call: Record<string, unknown>): ToolCallContent[] | undefined {
  if (!Array.isArray(call.content)) return undefined;
  const content = call.content.filter(isPlainObject) as unknown as ToolCallContent[];
  if (call.status === "failed") return content.map(withoutErrorMarks);
  const changes = call.kind === "edit" ? changesToldApart(call) : [];
  return changes.length > 0 ? changes : content;
}

/**
 * OpenCode shows of an edit only the words that it has replaced, and of a new file nothing. The lines around them stand
 * in what the tool has answered.
 */
function changesToldApart({ rawInput, rawOutput, locations }: Record<string, unknown>): ToolCallContent[] {
  const told = isPlainObject(rawOutput) ? rawOutput.metadata : undefined;
  if (!isPlainObject(told)) return [];
  const path = pickPath(rawInput, Array.isArray(locations) ? locations : undefined);
  const written = pickString(rawInput, ["content"]);
  if (told.exists === false && written) return [{ type: "diff", path, oldText: null, newText: written }];
  return piecesOfPatch(nonEmptyString(told.diff) ?? "").map((piece) => ({ type: "diff", path, ...piece }));
}

/** Claude Code marks an error for its model, and makes it a block of code. */
function withoutErrorMarks(entry: ToolCallContent): ToolCallContent {
  if (entry.type !== "content" || !entry.content?.text) return entry;
  const [, unfenced = entry.content.text] = /^```\n([\s\S]*)\n```$/.exec(entry.content.text) ?? [];
  const text = unfenced.replace(/^<tool_use_error>([\s\S]*)<\/tool_use_error>$/, "$1");
  return { ...entry, content: { ...entry.content, text } };
}
