import { type QueryClient, useQuery, useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import type { EffectiveModels, ModelSettings } from "#service-api/models.ts";
import { useModelsClient } from "../client-context.ts";

export const MODELS_QUERY_KEY = ["orvek-models"] as const;

const NO_SETTINGS: ModelSettings = { enabled: [], providers: {} };
const NO_MODELS: EffectiveModels = { enabled: [], providers: {}, staleModels: [] };

/** Done when the screens know of it, so that whoever goes on finds the new state. */
export function refreshModels(queryClient: QueryClient): Promise<void> {
  // Agents are slow to say what they offer now, and nobody has to wait for that.
  for (const family of ["agent-session-info", "session-info"])
    void queryClient.invalidateQueries({ queryKey: ["acp", family] });
  return queryClient.invalidateQueries({ queryKey: MODELS_QUERY_KEY });
}

/** The model providers as agents see them, those of plug-ins included. */
export function useEffectiveModels() {
  const client = useModelsClient();
  const { data, isLoading, isSuccess, refetch } = useQuery({
    queryKey: [...MODELS_QUERY_KEY, "effective"],
    queryFn: client.getEffectiveModels,
  });
  return { state: data ?? NO_MODELS, isLoading, isSuccess, refetch };
}

/** The user's providers and choice of models, with everything that changes them. A failed change rejects. */
export function useModels() {
  const client = useModelsClient();
  const queryClient = useQueryClient();
  const query = useQuery({ queryKey: MODELS_QUERY_KEY, queryFn: client.getModels });
  const changes = useMemo(() => {
    function telling<Args extends unknown[], Answer>(change: (...args: Args) => Promise<Answer>) {
      return async (...args: Args): Promise<Answer> => {
        const answer = await change(...args);
        await refreshModels(queryClient);
        return answer;
      };
    }
    return {
      createProvider: telling(client.createProvider),
      async updateProvider(...args: Parameters<typeof client.updateProvider>) {
        await client.updateProvider(...args);
        await queryClient.invalidateQueries({ queryKey: MODELS_QUERY_KEY });
      },
      deleteProvider: telling(client.deleteProvider),
      setDefaultModel: telling(client.setDefaultModel),
      setSmallModel: telling(client.setSmallModel),
      setAnthropicModel: telling(client.setAnthropicModel),
      setEnabled: telling(client.setEnabled),
      fetchModels: client.fetchModels,
      detectProtocol: client.detectProtocol,
    };
  }, [client, queryClient]);
  return { state: query.data ?? NO_SETTINGS, query, ...changes };
}
