import { useQuery } from "@tanstack/react-query";
import type { EffectiveModels } from "#service-api/models.ts";
import { useModelsClient } from "../client-context.ts";

export const MODELS_QUERY_KEY = ["orvek-models"] as const;

const NO_MODELS: EffectiveModels = { enabled: [], providers: {}, staleModels: [] };

/** The model providers as agents see them, those of plug-ins included. */
export function useEffectiveModels() {
  const client = useModelsClient();
  const { data, isLoading, isSuccess, refetch } = useQuery({
    queryKey: [...MODELS_QUERY_KEY, "effective"],
    queryFn: client.getEffectiveModels,
  });
  return { state: data ?? NO_MODELS, isLoading, isSuccess, refetch };
}
