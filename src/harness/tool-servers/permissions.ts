/** The service's own tools that need the user's word, and those that don't. Each agent is told in its own way. */

interface OwnTool {
  server: string;
  tool: string;
}

/** They run commands of the agent's. OpenCode and Pi call every tool unasked, but for a rule. */
const TOOLS_THAT_ASK: OwnTool[] = ["monitor_start", "monitor_wait"].map((tool) => ({
  server: "orvek-monitor",
  tool,
}));

/** Claude Code asks before each, but for these. */
export const CLAUDE_TOOLS_UNASKED = [
  // It would ask its user whether it may ask him.
  "mcp__orvek-question",
  ...["status", "stop", "list"].map((what) => `mcp__orvek-monitor__monitor_${what}`),
];

export const OPENCODE_ASK_RULES = rules(({ server, tool }) => `${server}_${tool}`);
export const PI_ASK_RULES = rules(({ server, tool }) => `mcp__${server.replaceAll("-", "_")}__${tool}`);

function rules(nameOf: (tool: OwnTool) => string): Record<string, "ask"> {
  return Object.fromEntries(TOOLS_THAT_ASK.map((tool) => [nameOf(tool), "ask"]));
}
