/*
 * Hands one service connection down the React tree, so that components below the provider share
 * its client, its address and the platform address that a policy may fix.
 */
import { createContext, type ReactNode, use, useMemo } from "react";
import type { PluginPolicy } from "#service-client/app-config.tsx";
import { createVantrelPluginClient, type VantrelPluginClient } from "./plugin-client.ts";

interface VantrelConnection {
  client: VantrelPluginClient;
  /** Of the service; empty for the page's own origin. */
  baseUrl: string;
  /** The one platform that this release works with. */
  fixedBackendBaseUrl?: string;
}

const VantrelConnectionContext = createContext<VantrelConnection | undefined>(undefined);

export function VantrelApiClientProvider({
  baseUrl,
  policy,
  children,
}: {
  baseUrl: string;
  policy?: PluginPolicy;
  children: ReactNode;
}) {
  // An empty address becomes undefined, since `useDeviceLogin` falls back with `??` and would
  // otherwise prefer it to the user's input.
  const fixedBackendBaseUrl = policy?.fixedBackendBaseUrl || undefined;
  // Kept between renders, so consumers render again only when an address changes.
  const connection = useMemo(
    () => ({ client: createVantrelPluginClient({ baseUrl }), baseUrl, fixedBackendBaseUrl }),
    [baseUrl, fixedBackendBaseUrl],
  );
  return <VantrelConnectionContext value={connection}>{children}</VantrelConnectionContext>;
}

export function useVantrelConnection(): VantrelConnection {
  const connection = use(VantrelConnectionContext);
  if (!connection) throw new Error("VantrelApiClientProvider is missing");
  return connection;
}
