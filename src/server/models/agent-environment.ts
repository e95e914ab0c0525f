import { ANTHROPIC_ENV_KEYS, DEFAULT_ENV_STRATEGY } from "#harness/anthropic-env.ts";
import type { HarnessRegistry } from "#harness/registry.ts";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import type { ModelSettings } from "#service-api/models.ts";

/**
 * A text that changes when an agent would have to be started again to notice. Some strategies leave the keys out of their
 * fingerprint, but an agent with an old key is refused.
 */
export function agentEnvironment(
  agent: AgentDescriptor,
  harnesses: Pick<HarnessRegistry, "agents">,
  settings: ModelSettings,
): string {
  const strategies = harnesses.agents.flatMap(({ envStrategy }) => envStrategy ?? []);
  const wanted = agent.envStrategy ?? DEFAULT_ENV_STRATEGY;
  const strategy =
    strategies.find(({ id }) => id === wanted) ?? strategies.find(({ id }) => id === DEFAULT_ENV_STRATEGY);
  const keys = settings.enabled.map((id) => settings.providers[id]?.apiKey);
  return JSON.stringify([agent, strategy?.modelFingerprint(settings), keys]);
}

/** Whether the agent's record names a model or a key of its own, which the settings don't touch. */
export function hasOwnModel({ env, envStrategy = DEFAULT_ENV_STRATEGY }: AgentDescriptor): boolean {
  return envStrategy === DEFAULT_ENV_STRATEGY && ANTHROPIC_ENV_KEYS.some((name) => env[name]);
}
