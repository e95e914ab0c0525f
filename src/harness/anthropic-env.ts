/** The strategy for agents that take their model from the Anthropic variables, and for all that name no other. */
import type { EnvStrategy } from "#harness-contract/agents.ts";
import { AUTH_ENV_FIELDS, type ModelSettings } from "#service-api/models.ts";
import { MODEL_TIERS, type ModelTier, resolveAnthropicModel, resolveSmallModel } from "./model-slots.ts";

type Variables = Record<string, string>;

export const DEFAULT_ENV_STRATEGY = "anthropic-env";

const TIER_ENV: Record<ModelTier, readonly string[]> = {
  opus: ["ANTHROPIC_DEFAULT_OPUS_MODEL"],
  sonnet: ["ANTHROPIC_DEFAULT_SONNET_MODEL"],
  haiku: ["ANTHROPIC_DEFAULT_HAIKU_MODEL"],
  // The second is what present versions read: without it they offer a model that only their maker has.
  reasoning: ["ANTHROPIC_REASONING_MODEL", "ANTHROPIC_DEFAULT_FABLE_MODEL"],
};

/** Every variable that decides which model answers and who pays for it. */
export const ANTHROPIC_ENV_KEYS = [
  ...AUTH_ENV_FIELDS,
  "ANTHROPIC_BASE_URL",
  "ANTHROPIC_MODEL",
  ...MODEL_TIERS.flatMap((tier) => TIER_ENV[tier]),
];

export const anthropicEnvStrategy: EnvStrategy = {
  id: DEFAULT_ENV_STRATEGY,
  build: (agentEnv, settings) => buildAgentEnv(agentEnv, buildModelEnv(settings)),
  modelFingerprint: (settings) => JSON.stringify(buildModelEnv(settings)),
};

/** The order of the variables is part of the fingerprint. */
export function buildModelEnv(settings: ModelSettings): Variables {
  const resolved = resolveAnthropicModel(settings);
  if (!resolved) return {};
  const { provider, model, tiers } = resolved;
  const small = resolveSmallModel(settings);
  const env: Variables = {
    ANTHROPIC_BASE_URL: provider.baseUrl,
    [provider.apiKeyField ?? "ANTHROPIC_AUTH_TOKEN"]: provider.apiKey,
    ANTHROPIC_MODEL: model,
  };
  // All variables lead to one endpoint, so a small model of another provider would be asked for in the wrong place.
  const smallHere = small?.provider.id === provider.id ? small.model : model;
  for (const tier of MODEL_TIERS) {
    for (const name of TIER_ENV[tier]) env[name] = tiers[tier] ?? (tier === "haiku" ? smallHere : model);
  }
  return env;
}

/** The agent's own values win. Of the two key variables one stays empty, since agents refuse to choose between them. */
export function buildAgentEnv(agentEnv: Variables | undefined, modelEnv: Variables): Variables {
  const env = mergeMissingEnv(agentEnv, modelEnv);
  const carriesKey =
    AUTH_ENV_FIELDS.find((name) => agentEnv?.[name]) ?? AUTH_ENV_FIELDS.find((name) => modelEnv[name]);
  if (carriesKey) {
    for (const name of AUTH_ENV_FIELDS) {
      if (name !== carriesKey && !agentEnv?.[name]) env[name] = "";
    }
  }
  return env;
}

export function mergeMissingEnv(agentEnv: Variables | undefined, added: Variables): Variables {
  const env = { ...agentEnv };
  for (const [name, value] of Object.entries(added)) env[name] ||= value;
  return env;
}
