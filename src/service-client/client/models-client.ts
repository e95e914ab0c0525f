import type {
  AnthropicModelRef,
  EffectiveModels,
  ModelOptions,
  ModelProtocol,
  ModelProvider,
  ModelSettings,
  ModelSlotRef,
} from "#service-api/models.ts";
import { createJsonFetcher, jsonBody } from "./json-fetcher.ts";

export type ModelProviderInput = Required<
  Pick<ModelProvider, "name" | "baseUrl" | "apiKey" | "apiKeyField" | "protocol" | "models">
>;

/** The agents that are at work: the change reaches them when their turns are over. */
export interface ModelChange {
  busyAgents: string[];
}

export interface FoundModel extends ModelOptions {
  id: string;
  /** How the service found the model in the public catalogue. */
  catalogMatch?: string;
}

/** The user's model providers and the choice of models. */
export function createModelsClient({ baseUrl = "" }: { baseUrl?: string } = {}) {
  const call = createJsonFetcher(baseUrl);
  const setSlot = (slot: string, ref: ModelSlotRef | null) =>
    call<ModelChange>(`/api/models/${slot}`, jsonBody("PUT", { ref }));
  const provider = (id: string) => `/api/models/providers/${encodeURIComponent(id)}`;

  return {
    getModels: () => call<ModelSettings>("/api/models"),
    getEffectiveModels: () => call<EffectiveModels>("/api/models/effective"),
    createProvider: (input: ModelProviderInput) => call("/api/models/providers", jsonBody("POST", input)),
    updateProvider: (id: string, patch: Partial<ModelProviderInput & Pick<ModelProvider, "modelOptions">>) =>
      call(provider(id), jsonBody("PATCH", patch)),
    deleteProvider: (id: string) => call(provider(id), { method: "DELETE" }),
    setDefaultModel: (ref: ModelSlotRef | null) => setSlot("default", ref),
    setSmallModel: (ref: ModelSlotRef | null) => setSlot("small", ref),
    setAnthropicModel: (ref: AnthropicModelRef | null) => setSlot("anthropic", ref),
    /** Takes the whole new list. `shadowedBy` names agents whose own settings keep the change from them. */
    setEnabled: (ids: string[]) =>
      call<ModelChange & { shadowedBy: string[] }>("/api/models/enabled", jsonBody("PUT", { ids })),
    fetchModels: (baseUrl: string, apiKey: string, protocol: ModelProtocol) =>
      call<{ models: FoundModel[] }>("/api/models/fetch", jsonBody("POST", { baseUrl, apiKey, protocol })),
    detectProtocol: (baseUrl: string, apiKey: string, preferredProtocol: ModelProtocol) =>
      call<{ protocol: ModelProtocol | "unknown"; supported: ModelProtocol[] }>(
        "/api/models/detect",
        jsonBody("POST", { baseUrl, apiKey, preferredProtocol }),
      ),
  };
}
