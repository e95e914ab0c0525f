import { delimiter } from "node:path";
import { FILE_HISTORY_ORIGIN_ENV } from "#harness/file-history-plugin.ts";
import type { PluginVariables } from "#harness-contract/plugins.ts";
import { AUTH_ENV_FIELDS } from "#service-api/models.ts";

/** Meant for the service alone. A web server that an agent starts would take the service's port for its own. */
const SERVICE_VARIABLES = [
  "PORT",
  "ACP_TURN_INACTIVITY_MS",
  "ORVEK_NATIVE_BINDING",
  "ORVEK_BUILD_COMMIT",
  "ORVEK_STARTUP_ID",
  "ORVEK_SKILL_MARKET_URL",
];

/** An agent lives in the user's own surroundings, changed by what its record and the model settings say. */
export function agentVariables(
  surroundings: NodeJS.ProcessEnv,
  own: Record<string, string>,
  ofPlugins: readonly PluginVariables[],
  /** Holds programs for those who have none of their own. */
  programsFolder: string | undefined,
  serviceOrigin: string,
  /** How long it may wait for a tool server. */
  toolServerPatienceMs?: number,
): NodeJS.ProcessEnv {
  const env = { ...surroundings };
  for (const name of SERVICE_VARIABLES) delete env[name];
  // Claude Code knows no other way to say yes, its adapter knows many, and where they disagree no session opens.
  if (env.IS_SANDBOX) env.IS_SANDBOX = "1";
  // Otherwise Claude Code's settings files come before the variables: its own, which holds what the program was started
  // with, and that of the project, which anybody may have written. The key would go to whatever provider they name.
  if (AUTH_ENV_FIELDS.some((name) => own[name] || env[name])) env.CLAUDE_CODE_PROVIDER_MANAGED_BY_HOST = "1";
  // Claude Code gives them half a minute and Pi ten seconds, and their user has to wait as long.
  if (toolServerPatienceMs) env.MCP_TIMEOUT ??= String(toolServerPatienceMs);
  Object.assign(env, own, ...ofPlugins.map((plugin) => plugin.env));
  const folders = ofPlugins.map(({ pathPrependDir }) => pathPrependDir);
  env.PATH = [...folders, env.PATH, programsFolder].filter(Boolean).join(delimiter);
  return { ...env, [FILE_HISTORY_ORIGIN_ENV]: serviceOrigin };
}
