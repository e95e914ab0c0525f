import type { PluginEnabled, PluginInfo, PluginModelSnapshot } from "#service-api/plugins.ts";
import { createJsonFetcher, jsonBody } from "./json-fetcher.ts";

/** A change of a plug-in's models reaches the agents at work when their turns are over. */
type PluginModelChange = PluginModelSnapshot & { busyAgents: string[] };

export function createPluginsClient({ baseUrl = "" }: { baseUrl?: string } = {}) {
  const call = createJsonFetcher(baseUrl);
  const plugin = (id: string) => `/api/plugins/${encodeURIComponent(id)}`;
  const models = (id: string) => `/api/plugins/${id}/models`;
  return {
    listPlugins: () => call<{ plugins: PluginInfo[] }>("/api/plugins"),
    enablePlugin: (id: string) => call<PluginEnabled>(`${plugin(id)}/enable`, { method: "POST" }),
    disablePlugin: (id: string) => call(`${plugin(id)}/disable`, { method: "POST" }),
    fetchPluginModels: (id: string) => call<PluginModelSnapshot>(models(id)),
    refreshPluginModels: (id: string) => call<PluginModelChange>(`${models(id)}/refresh`, { method: "POST" }),
    setPluginModelEnabled: (id: string, serviceId: string, enabled: boolean) =>
      call<PluginModelChange>(
        `${models(id)}/${encodeURIComponent(serviceId)}/enabled`,
        jsonBody("PUT", { enabled }),
      ),
  };
}
