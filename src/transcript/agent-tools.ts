import { CLAUDE_CODE_AGENT_ID, OPENCODE_AGENT_ID } from "./harness-meta.ts";

/** The model roles that an agent's settings can give a model of their own, in the order in which they are shown. */
export const MODEL_FAMILIES = ["opus", "sonnet", "haiku", "reasoning"] as const;

export const PI_AGENT_IDS: readonly string[] = ["pi"];

export function isPiAgent(agentId: string | undefined): boolean {
  return agentId !== undefined && PI_AGENT_IDS.includes(agentId);
}

export interface McpToolNaming {
  agent: string;
  /** Where the name shows in a tool call. The title counts only for calls without a tool name. */
  channel: "toolName" | "title";
  toolName(call: { server: string; tool: string }): string;
  serverPrefix(server: string): string;
}

/** How each agent names the tools of the servers that it was given. */
export const MCP_TOOL_NAMING: readonly McpToolNaming[] = [
  naming(CLAUDE_CODE_AGENT_ID, "toolName", (server) => `mcp__${server}__`),
  naming(OPENCODE_AGENT_ID, "title", (server) => `${server}_`),
  naming("codex", "title", (server) => `Tool: ${server}/`),
  naming("pi", "title", (server) => `${toSnakeServerName(server)}_`),
];

function naming(
  agent: string,
  channel: McpToolNaming["channel"],
  serverPrefix: McpToolNaming["serverPrefix"],
): McpToolNaming {
  return { agent, channel, serverPrefix, toolName: ({ server, tool }) => serverPrefix(server) + tool };
}

/** The name of a tool for people: "mcp__github__create_issue" is "github · create issue". Other texts stay as they are. */
export function toolNameInWords(name: string): string {
  const [, server, tool] = /^(?:(?:mcp__|Tool: )([\w -]+?)(?:__|\/))?([\w-]+)$/.exec(name) ?? [];
  if (!tool) return name;
  // Some tools repeat the name of their server, and some agents put it before each.
  const own = server && tool.startsWith(`${server}_`) ? tool.slice(server.length + 1) : tool;
  const words = own.replace(/^([^_]+)_(?=\1_)/, "").replaceAll("_", " ");
  return server ? `${server} · ${words}` : words;
}

export function toSnakeServerName(server: string): string {
  return server.replaceAll("-", "_");
}

export const TASK_TOOL_NAMES = {
  create: "TaskCreate",
  list: "TaskList",
  get: "TaskGet",
  update: "TaskUpdate",
  output: "TaskOutput",
  stop: "TaskStop",
  execute: "TaskExecute",
} as const;

export const PI_TOOL_NAMES = {
  bash: "bash",
  edit: "edit",
  find: "find",
  grep: "grep",
  ls: "ls",
  read: "read",
  write: "write",
} as const;

export const SUBAGENT_TOOL_NAMES = {
  agent: "Agent",
  getResult: "get_subagent_result",
  steer: "steer_subagent",
} as const;
