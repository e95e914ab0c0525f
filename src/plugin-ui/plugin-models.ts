import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import type { PluginModelChange } from "#service-api/plugins.ts";
import { usePluginClient } from "#service-client/client-context.ts";
import { refreshModels } from "#service-client/queries/models.ts";

export const pluginModelsQueryKey = (pluginId: string) => ["plugin-models", pluginId] as const;

/** The model services that a plug-in has found on its platform. A change that fails leaves them as they are. */
export function usePluginModels(pluginId: string) {
  const client = usePluginClient();
  const queryClient = useQueryClient();
  const queryKey = pluginModelsQueryKey(pluginId);
  const snapshot = useQuery({ queryKey, queryFn: () => client.fetchPluginModels(pluginId) });
  async function show(changed: PluginModelChange) {
    // An answer that is still on its way would show the old state again.
    await queryClient.cancelQueries({ queryKey });
    queryClient.setQueryData(queryKey, changed);
    await refreshModels(queryClient);
  }
  return {
    snapshot,
    refresh: useMutation({ mutationFn: () => client.refreshPluginModels(pluginId), onSuccess: show }),
    setEnabled: useMutation({
      mutationFn: ({ serviceId, enabled }: { serviceId: string; enabled: boolean }) =>
        client.setPluginModelEnabled(pluginId, serviceId, enabled),
      onSuccess: show,
    }),
  };
}
