/** The service's own tools that need the user's word, and those that don't. Each agent is told in its own way. */

interface OwnTool {
  server: string;
  tool: string;
}

/** What users have on the platform, by the first words of its tools. */
const PLATFORM_THINGS = [
  "api_keys",
  "hpc_jobs",
  "inference_servings",
  "managed_agent_instances",
  "managed_agent_sessions",
  "managed_agents",
  "mcps",
  "models",
  "notebooks",
  "ray_jobs",
  "skills",
  "third_party_llm_services",
  "train",
  "web_agents",
];

/** OpenCode and Pi call every tool unasked, but for a rule. */
const TOOLS_THAT_ASK: OwnTool[] = [
  // They run commands of the agent's.
  ...["monitor_start", "monitor_wait"].map((tool) => ({ server: "orvek-monitor", tool })),
  // They sign the user in where the agent says, cost money, destroy work, or tell a secret.
  ...[
    "vantrel_login",
    ...PLATFORM_THINGS.flatMap((thing) => ["create", "control", "delete"].map((verb) => `${thing}_${verb}`)),
    "api_keys_reveal",
    "third_party_llm_services_reveal_api_key",
    "notebooks_access",
  ].map((tool) => ({ server: "vantrel", tool })),
];

/** Claude Code asks before each, but for these. */
export const CLAUDE_TOOLS_UNASKED = [
  // It would ask its user whether it may ask him.
  "mcp__orvek-question",
  "mcp__orvek-cron__cron_list",
  ...["status", "stop", "list"].map((what) => `mcp__orvek-monitor__monitor_${what}`),
];

export const OPENCODE_ASK_RULES = rules(({ server, tool }) => `${server}_${tool}`);
export const PI_ASK_RULES = rules(({ server, tool }) => `mcp__${server.replaceAll("-", "_")}__${tool}`);

function rules(nameOf: (tool: OwnTool) => string): Record<string, "ask"> {
  return Object.fromEntries(TOOLS_THAT_ASK.map((tool) => [nameOf(tool), "ask"]));
}
