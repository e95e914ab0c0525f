/*
 * Wraps the plug-in's own HTTP routes in typed calls, for installation, sign-in and sign-out. Each
 * call puts its route behind the shared base path and goes through one JSON fetcher bound to the
 * service's address.
 */
import type {
  BundleInstalled,
  DeviceLoginProgress,
  DeviceLoginView,
  InstallStatus,
} from "#plugins/vantrel/records.ts";
import { createJsonFetcher, jsonBody } from "#service-client/client/json-fetcher.ts";

export const VANTREL_PLUGIN_ID = "vantrel";
export const VANTREL_ROUTES_BASE = `/api/plugins/${VANTREL_PLUGIN_ID}`;

/**
 * Derived from the factory, so a new call there is typed here at once.
 */
export type VantrelPluginClient = ReturnType<typeof createVantrelPluginClient>;

/** What the plug-in itself answers; the platform answers behind its proxy. */
export function createVantrelPluginClient({ baseUrl = "" }: { baseUrl?: string } = {}) {
  const call = createJsonFetcher(baseUrl);
  const at = (route: string) => VANTREL_ROUTES_BASE + route;
  const post = { method: "POST" };
  return {
    installStatus: () => call<InstallStatus>(at("/install/status")),
    authStart: (backendBaseUrl: string) =>
      call<DeviceLoginView>(at("/auth/start"), jsonBody("POST", { backendBaseUrl })),
    // The id is encoded because it goes into the query: `a&b` is sent as `a%26b`.
    authStatus: (flowId: string) =>
      call<DeviceLoginProgress>(at(`/auth/status?flowId=${encodeURIComponent(flowId)}`)),
    logout: () => call<{ ok: true }>(at("/auth/logout"), post),
    installBundle: () => call<BundleInstalled>(at("/bundle/install"), post),
  };
}
