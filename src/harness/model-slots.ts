/** Which provider and model each of the user's choices leads to, with what steps in when a choice leads nowhere. */
import { providerModelIds, providerProtocol } from "#service-api/model-options.ts";
import type { AnthropicModelRef, ModelProvider, ModelSettings, ModelSlotRef } from "#service-api/models.ts";

export const MODEL_TIERS = ["opus", "sonnet", "haiku", "reasoning"] as const;
export type ModelTier = (typeof MODEL_TIERS)[number];

export interface ResolvedModel {
  provider: ModelProvider;
  model: string;
}

export interface ResolvedAnthropicModel extends ResolvedModel {
  tiers: Partial<Record<ModelTier, string>>;
}

/** Only providers that are switched on and complete are ever handed to an agent. */
export function usableProvider(settings: ModelSettings, id: string): ModelProvider | undefined {
  if (!settings.enabled.includes(id) || !Object.hasOwn(settings.providers, id)) return undefined;
  const provider = settings.providers[id];
  return provider?.baseUrl && provider.apiKey ? provider : undefined;
}

export function resolveModelRef(
  settings: ModelSettings,
  ref: ModelSlotRef | null | undefined,
): ResolvedModel | undefined {
  if (!ref?.providerId || !ref.model) return undefined;
  const provider = usableProvider(settings, ref.providerId);
  return provider && providerModelIds(provider).includes(ref.model)
    ? { provider, model: ref.model }
    : undefined;
}

export function resolveDefaultModel(settings: ModelSettings): ResolvedModel | undefined {
  return resolveModelRef(settings, settings.defaultModel);
}

export function resolveSmallModel(settings: ModelSettings): ResolvedModel | undefined {
  return resolveModelRef(settings, settings.smallModel) ?? resolveDefaultModel(settings);
}

export function resolveAnthropicModel(settings: ModelSettings): ResolvedAnthropicModel | undefined {
  const chosen = resolveModelRef(settings, settings.anthropicModel);
  if (chosen && speaksAnthropic(chosen.provider)) {
    return { ...chosen, tiers: chosenTiers(settings.anthropicModel) };
  }
  const usual = resolveDefaultModel(settings);
  if (usual && speaksAnthropic(usual.provider)) return { ...usual, tiers: {} };
  for (const id of settings.enabled) {
    const provider = usableProvider(settings, id);
    const model = provider && speaksAnthropic(provider) && providerModelIds(provider)[0];
    if (model) return { provider, model, tiers: {} };
  }
  return undefined;
}

function speaksAnthropic(provider: ModelProvider): boolean {
  return providerProtocol(provider) === "anthropic";
}

function chosenTiers(ref: AnthropicModelRef | null | undefined): ResolvedAnthropicModel["tiers"] {
  return Object.fromEntries(MODEL_TIERS.flatMap((tier) => (ref?.[tier] ? [[tier, ref[tier]]] : [])));
}
