import { randomUUID } from "node:crypto";
import { ServiceFailure } from "#harness-contract/failures.ts";
import { providerModelIds, providerModelOptions, sanitizeOptions } from "#service-api/model-options.ts";
import type {
  AnthropicModelRef,
  EffectiveModels,
  ModelProvider,
  ModelSettings,
  ModelSlotRef,
  StaleModel,
} from "#service-api/models.ts";
import { withPluginProviders } from "./plugin-providers.ts";
import type { ModelStore } from "./store.ts";

export type Models = ReturnType<typeof createModels>;

export type ProviderInput = Omit<ModelProvider, "id" | "sortIndex" | "pluginId">;
export type ModelSlot = "defaultModel" | "smallModel" | "anthropicModel";

const SLOTS: readonly ModelSlot[] = ["defaultModel", "smallModel", "anthropicModel"];
const ROLES = ["opus", "sonnet", "haiku", "reasoning"] as const;

export interface ModelsOptions {
  store: ModelStore;
  /** Models that plug-ins bring, and those that they brought once and conversations still want. */
  plugins: { providers(): ModelProvider[]; staleModels(): StaleModel[] };
  /** Makes a change that agents must hear of, and names those that hear of it only after their turn. */
  changeEnvironment(change: () => void): Promise<{ busy: string[] }>;
}

/** The user's model providers, and which of their models are used for what. */
export function createModels({ store, plugins, changeEnvironment }: ModelsOptions) {
  async function change(edit: (settings: ModelSettings) => void): Promise<{ busyAgents: string[] }> {
    const before = store.read();
    const settings = structuredClone(before);
    edit(settings);
    clearLostChoices(before, settings);
    chooseFirstModel(before, settings);
    const { busy } = await changeEnvironment(() => store.write(settings));
    return { busyAgents: busy };
  }

  return {
    read: () => store.read(),

    /** As agents get them. */
    effective(): EffectiveModels {
      const { enabled, providers } = withPluginProviders(store.read(), plugins.providers());
      const used = Object.values(providers).map((provider) => [provider.id, withUsedOptions(provider)]);
      return {
        enabled,
        providers: Object.fromEntries(used),
        staleModels: plugins.staleModels(),
        damagedFile: store.damagedFile(),
      };
    },

    async createProvider(input: ProviderInput): Promise<ModelProvider> {
      const id = randomUUID();
      await change((settings) => {
        const taken = Object.values(settings.providers).map(({ sortIndex = 0 }) => sortIndex);
        settings.providers[id] = { ...withCleanOptions(input), id, sortIndex: Math.max(-1, ...taken) + 1 };
        // Whoever adds a provider wants to use it.
        settings.enabled.push(id);
      });
      return existing(store.read(), id);
    },

    updateProvider: (id: string, patch: Partial<ProviderInput>) =>
      change((settings) => {
        settings.providers[id] = { ...existing(settings, id), ...withCleanOptions(patch) };
      }),

    deleteProvider: (id: string) =>
      change((settings) => {
        existing(settings, id);
        delete settings.providers[id];
        settings.enabled = settings.enabled.filter((one) => one !== id);
      }),

    setEnabled: (ids: string[]) =>
      change((settings) => {
        settings.enabled = [...new Set(ids)];
      }),

    setSlot: (slot: ModelSlot, ref: ModelSlotRef | AnthropicModelRef | null) =>
      change((settings) => {
        settings[slot] = ref;
      }),
  };
}

function existing(settings: ModelSettings, id: string): ModelProvider {
  const provider = Object.hasOwn(settings.providers, id) ? settings.providers[id] : undefined;
  if (!provider) throw new ServiceFailure(404, "This provider no longer exists.", { code: "provider_gone" });
  return provider;
}

/** The user has been warned that a choice goes with the provider or the model that it names. */
function clearLostChoices(before: ModelSettings, after: ModelSettings): void {
  const isLost = (providerId: string, model: string) =>
    isOffered(before, providerId, model) && !isOffered(after, providerId, model);
  for (const slot of SLOTS) {
    const ref = after[slot];
    if (ref && isLost(ref.providerId, ref.model)) after[slot] = null;
  }
  const { anthropicModel } = after;
  for (const role of ROLES) {
    const model = anthropicModel?.[role];
    if (model && isLost(anthropicModel.providerId, model)) delete anthropicModel[role];
  }
}

/** Without a default some agents find no model at all, and whoever has just added the first one means that. */
function chooseFirstModel(before: ModelSettings, after: ModelSettings): void {
  const firstOf = ({ enabled, providers }: ModelSettings) =>
    enabled.flatMap((providerId) => {
      const provider = providers[providerId];
      return provider ? providerModelIds(provider).map((model) => ({ providerId, model })) : [];
    })[0];
  const first = firstOf(after);
  if (first && !firstOf(before) && !after.defaultModel) after.defaultModel = first;
}

function isOffered({ enabled, providers }: ModelSettings, providerId: string, model: string): boolean {
  const provider = enabled.includes(providerId) ? providers[providerId] : undefined;
  return provider !== undefined && providerModelIds(provider).includes(model);
}

function withCleanOptions<T extends Partial<ProviderInput>>(input: T): T {
  const { modelOptions } = input;
  if (!modelOptions) return input;
  const clean = Object.entries(modelOptions).map(([model, options]) => [model, sanitizeOptions(options)]);
  return { ...input, modelOptions: Object.fromEntries(clean) };
}

function withUsedOptions(provider: ModelProvider): ModelProvider {
  const used = providerModelIds(provider).map((model) => [model, providerModelOptions(provider, model)]);
  return { ...provider, modelOptions: Object.fromEntries(used) };
}
