import type { ModelProvider, ModelSettings } from "#service-api/models.ts";
import type { Registry } from "../registry/registry.ts";

export type ModelStore = ReturnType<typeof createModelStore>;

const KEY = "models";

/** Kept in the settings file, where the user can look at it and change it by hand. */
export function createModelStore(registry: Registry) {
  return {
    read(): ModelSettings {
      const stored = registry.read(KEY) as Partial<ModelSettings> | undefined;
      return {
        enabled: Array.isArray(stored?.enabled) ? stored.enabled : [],
        providers: completeProviders(stored?.providers),
        defaultModel: stored?.defaultModel ?? null,
        smallModel: stored?.smallModel ?? null,
        anthropicModel: stored?.anthropicModel ?? null,
      };
    },
    write: (settings: ModelSettings) => registry.write(KEY, settings),
  };
}

function completeProviders(stored: unknown): Record<string, ModelProvider> {
  if (typeof stored !== "object" || stored === null) return {};
  const records = Object.entries(stored).filter(([, provider]) => typeof provider === "object" && provider);
  return Object.fromEntries(records.map(([id, provider]) => [id, { ...provider, id }]));
}
