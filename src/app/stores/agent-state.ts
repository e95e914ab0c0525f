import { create } from "zustand";
import { persist } from "zustand/middleware";
import { savedStorage } from "#service-client/saved-storage.ts";
import { STORAGE_KEYS } from "#service-client/storage-keys.ts";

interface AgentState {
  /** What the user last chose for each agent. */
  byAgent: Record<string, { selectedModel?: string }>;
  /** The default model under which those choices were made. */
  defaultModelKey?: string;
  setSelectedModel(agentId: string, model: string): void;
  syncDefaultModel(key: string): void;
}

export const useAgentStateStore = create<AgentState>()(
  persist(
    (set) => ({
      byAgent: {},
      setSelectedModel: (agentId, selectedModel) =>
        set(({ byAgent }) => ({
          byAgent: { ...byAgent, [agentId]: { ...byAgent[agentId], selectedModel } },
        })),
      /** A new default model ends the choices made beside the old one; the first one known ends none. */
      syncDefaultModel: (key) =>
        set((state) => {
          if (!key || key === state.defaultModelKey) return state;
          return { defaultModelKey: key, byAgent: state.defaultModelKey ? {} : state.byAgent };
        }),
    }),
    {
      name: STORAGE_KEYS.agentState,
      version: 2,
      storage: savedStorage,
      migrate: (saved) => saved as AgentState,
    },
  ),
);

/** No id can contain the character between the two, so no two pairs share a key. */
export function defaultModelKey(model: { providerId: string; model: string } | null | undefined): string {
  return model ? `${model.providerId}\0${model.model}` : "";
}
