/** How Pi's tool calls look to whoever reads the agent protocol. */
import { readFileSync, statSync } from "node:fs";
import type { ToolCall, ToolCallContent, ToolKind } from "@agentclientprotocol/sdk";
import { toolPath } from "../pi-path.ts";

const LARGEST_COMPARED_BYTES = 1024 * 1024;

const TOOL_KINDS: Record<string, ToolKind> = {
  read: "read",
  edit: "edit",
  write: "edit",
  bash: "execute",
  powershell: "execute",
  grep: "search",
  find: "search",
  ls: "search",
};

type Input = Record<string, unknown>;
type PiContent = { type: string; text?: string; data?: string; mimeType?: string }[];

export function describeToolCall(toolCallId: string, toolName: string, input: Input, cwd: string): ToolCall {
  const call = { toolCallId, title: toolTitle(toolName), kind: TOOL_KINDS[toolName] ?? "other" };
  // Only Pi's own tools mean a file of this machine by it.
  if (!TOOL_KINDS[toolName] || typeof input.path !== "string") return { ...call, rawInput: input };
  const path = toolPath(input.path, cwd);
  return {
    ...call,
    rawInput: { ...input, path },
    locations: [{ path }],
    ...(call.kind === "edit" && { content: differences(path, input) }),
  };
}

/** Tools of a server are known by the server's name, one underscore and their own. */
export function toolTitle(toolName: string): string {
  return toolName.replace(/^mcp__(.+?)__/, "$1_");
}

export function toolResult(content: PiContent): ToolCallContent[] {
  return content.flatMap((block): ToolCallContent[] => {
    if (block.type === "text" && block.text)
      return [{ type: "content", content: { type: "text", text: block.text } }];
    if (block.type !== "image" || !block.data) return [];
    const image = { type: "image" as const, data: block.data, mimeType: block.mimeType ?? "image/png" };
    return [{ type: "content", content: image }];
  });
}

/** To be asked before the tool runs, while the old text is still there. */
function differences(path: string, { content, edits }: Input): ToolCallContent[] {
  if (Array.isArray(edits)) {
    return edits.map(({ oldText, newText }) => ({ type: "diff", path, oldText, newText }));
  }
  const oldText = presentText(path);
  return typeof content === "string" && oldText !== undefined
    ? [{ type: "diff", path, oldText, newText: content }]
    : [];
}

/** Null for a new file; none when it is too long for anybody to compare. */
function presentText(path: string): string | null | undefined {
  try {
    return statSync(path).size > LARGEST_COMPARED_BYTES ? undefined : readFileSync(path, "utf8");
  } catch {
    return null;
  }
}
