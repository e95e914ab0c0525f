import { ANTHROPIC_ENV_KEYS, DEFAULT_ENV_STRATEGY } from "#harness/anthropic-env.ts";
import type { HarnessRegistry } from "#harness/registry.ts";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import type { PluginVariables } from "#harness-contract/plugins.ts";
import type { McpServer } from "#service-api/mcp.ts";
import type { ModelSettings } from "#service-api/models.ts";

/**
 * All that agents are started with, in one list: what is missing here, agents at work never hear of. It holds what goes
 * in, not the variables and files that come out, since it is asked for at every prompt. Nothing in it may differ between
 * conversations, or no agent could be started ahead; what does, such as the proofs of tool servers, joins when a session
 * opens.
 */
export interface AgentEnvironment {
  models: ModelSettings;
  /** Those that are switched on. */
  plugins: ActivePlugin[];
  /** The user's own that are in place, each with when it was put there. */
  skills: string[];
  /** Changes with any of their files. */
  specialists: string;
  /** The user's own that are switched on. */
  toolServers: McpServer[];
}

export interface ActivePlugin {
  id: string;
  /** The program that it drives. */
  program: string | null;
  /** Changes with the skills and specialists that it has installed; null when there are none. */
  assets: number | null;
  /** Sign-ins may bring other tools and models. */
  authorized: boolean;
  variables: PluginVariables;
}

/**
 * A text that changes when an agent would have to be started again to notice. Some strategies leave the keys out of their
 * fingerprint, but an agent with an old key is refused.
 */
export function environmentFingerprint(
  agent: AgentDescriptor,
  harnesses: Pick<HarnessRegistry, "agents">,
  { models, ...others }: AgentEnvironment,
): string {
  const strategies = harnesses.agents.flatMap(({ envStrategy }) => envStrategy ?? []);
  const wanted = agent.envStrategy ?? DEFAULT_ENV_STRATEGY;
  const strategy =
    strategies.find(({ id }) => id === wanted) ?? strategies.find(({ id }) => id === DEFAULT_ENV_STRATEGY);
  const keys = models.enabled.map((id) => models.providers[id]?.apiKey);
  return JSON.stringify([agent, strategy?.modelFingerprint(models), keys, others]);
}

/** Whether the agent's record names a model or a key of its own, which the settings don't touch. */
export function hasOwnModel({ env, envStrategy = DEFAULT_ENV_STRATEGY }: AgentDescriptor): boolean {
  return envStrategy === DEFAULT_ENV_STRATEGY && ANTHROPIC_ENV_KEYS.some((name) => env[name]);
}
