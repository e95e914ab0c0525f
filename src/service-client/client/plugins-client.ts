/*
 * Builds the HTTP calls that list, switch and maintain plug-ins and their models.
 * createPluginsClient binds one JSON fetcher to the base URL; each returned function puts a path
 * and a method together and hands back the fetcher's promise. No result is kept here, so whoever
 * shows plug-ins has to load them again after a change.
 */
import type {
  InstallStatus,
  PluginEnabled,
  PluginInfo,
  PluginModelChange,
  PluginModelSnapshot,
  SkippedSkill,
} from "#service-api/plugins.ts";
import { createJsonFetcher, jsonBody } from "./json-fetcher.ts";

export function createPluginsClient({ baseUrl = "" }: { baseUrl?: string } = {}) {
  const call = createJsonFetcher(baseUrl);
  // Keeps an id within one path segment: "a/b" gives /api/plugins/a%2Fb.
  const plugin = (id: string) => `/api/plugins/${encodeURIComponent(id)}`;
  const models = (id: string) => `/api/plugins/${id}/models`;
  return {
    listPlugins: () => call<{ plugins: PluginInfo[] }>("/api/plugins"),
    enablePlugin: (id: string) => call<PluginEnabled>(`${plugin(id)}/enable`, { method: "POST" }),
    disablePlugin: (id: string) => call(`${plugin(id)}/disable`, { method: "POST" }),
    /** Of a plug-in that drives an outside program. */
    fetchInstallStatus: (id: string) => call<InstallStatus>(`${plugin(id)}/install/status`),
    /** Looks for the program again. */
    redetectPlugin: (id: string) =>
      call<{ installed: boolean }>(`${plugin(id)}/redetect`, { method: "POST" }),
    // An ok answer can still carry skipped skills, so callers should look at both.
    installBundle: (id: string) =>
      call<{ ok: true; skipped: SkippedSkill[] }>(`${plugin(id)}/bundle/install`, { method: "POST" }),
    removeBundle: (id: string) => call(`${plugin(id)}/bundle`, { method: "DELETE" }),
    fetchPluginModels: (id: string) => call<PluginModelSnapshot>(models(id)),
    refreshPluginModels: (id: string) => call<PluginModelChange>(`${models(id)}/refresh`, { method: "POST" }),
    setPluginModelEnabled: (id: string, serviceId: string, enabled: boolean) =>
      call<PluginModelChange>(
        `${models(id)}/${encodeURIComponent(serviceId)}/enabled`,
        jsonBody("PUT", { enabled }),
      ),
  };
}
