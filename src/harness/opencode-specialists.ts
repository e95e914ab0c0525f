import { join } from "node:path";
import type { SpecialistsPart } from "#harness-contract/agents.ts";
import { orvekPaths } from "./data-folder.ts";
import { OPENCODE_ASK_RULES } from "./tool-servers/permissions.ts";

/** Without them OpenCode edits files and runs commands unasked. */
export const OPENCODE_PERMISSIONS: Record<string, "ask" | "allow"> = {
  edit: "ask",
  bash: "ask",
  webfetch: "allow",
  ...OPENCODE_ASK_RULES,
};

/** OpenCode's names where they differ by more than the size of the letters. */
const TOOL_NAMES: Record<string, string> = {
  write: "edit",
  multiedit: "edit",
  notebookedit: "edit",
  ls: "list",
  agent: "task",
};

/** OpenCode doesn't even start when the head of a file holds something that it doesn't understand. */
export const opencodeSpecialists: SpecialistsPart = {
  folder: (orvekDir) => join(orvekPaths(orvekDir).opencodeConfigDir, "agent"),
  headOf: ({ name, description, tools }) => ({
    name,
    description,
    mode: "subagent",
    ...(tools && { permission: permissionsFor(tools) }),
  }),
  ownNames: ["build", "plan", "general", "explore", "compaction", "title", "summary"],
  needsThoseOfPlugins: true,
};

/** A later entry counts more, and none may allow what others have to ask for. */
function permissionsFor(tools: string[]): Record<string, string> {
  const names = tools.map((tool) => {
    const [name = ""] = tool.split("(");
    const [, server, ofServer] = /^mcp__(.+?)__(.+)$/.exec(name) ?? [];
    if (server) return `${server}_${ofServer}`;
    return TOOL_NAMES[name.toLowerCase()] ?? name.toLowerCase();
  });
  return {
    "*": "deny",
    external_directory: "ask",
    ...Object.fromEntries(names.map((name) => [name, OPENCODE_PERMISSIONS[name] ?? "allow"])),
  };
}
