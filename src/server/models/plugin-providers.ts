import { providerModelIds } from "#service-api/model-options.ts";
import type { ModelProvider, ModelSettings } from "#service-api/models.ts";

/** The user's own models and those that plug-ins bring, as agents get them. */
export function withPluginProviders(
  settings: ModelSettings,
  offered: readonly ModelProvider[],
): ModelSettings {
  const [first] = offered;
  if (!first) return settings;
  const { enabled, providers, defaultModel } = settings;
  const hasOwn = enabled.some((id) => providers[id] && providerModelIds(providers[id]).length > 0);
  const [model] = providerModelIds(first);
  return {
    ...settings,
    enabled: [...enabled, ...offered.map(({ id }) => id)],
    providers: { ...providers, ...Object.fromEntries(offered.map((provider) => [provider.id, provider])) },
    // Without any default some agents find no model at all.
    ...(!hasOwn && !defaultModel && model && { defaultModel: { providerId: first.id, model } }),
  };
}
