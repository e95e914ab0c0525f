/*
 * Builds the clients, query cache and event dispatcher that the screens below need, and passes
 * them down through nested contexts. Whatever the caller hands in wins over what would be made
 * here. Each piece is memoized on its own inputs, so a new base URL or a new query client replaces
 * only what depends on it. Plug-ins get a host object through which they can open an app page or a
 * conversation.
 */
import { type QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { type ReactNode, useContext, useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import { PluginClientProviders } from "#plugin-ui/client-providers.tsx";
import { appEntryTitleKey } from "#plugin-ui/look-ups.ts";
import type { ClientProviderProps } from "#plugin-ui/plugin-ui.ts";
import { type AcpApiClient, createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import {
  AcpApiClientContext,
  type AcpTransport,
  AcpTransportContext,
  createServiceClients,
  ServiceClientsContext,
} from "#service-client/client-context.ts";
import { createQueryClient } from "#service-client/queries/query-client.ts";
import { type AcpEventDispatcher, createAcpEventDispatcher } from "../events/event-dispatcher.ts";
import { AcpEventDispatcherContext } from "./dispatcher-context.ts";

export interface AcpProviderProps {
  /** The service's origin; empty for the page's own. */
  apiBaseUrl?: string;
  /**
   * Replaces only the main client; the settings pages' clients and the plug-ins' providers still
   * go by `apiBaseUrl`.
   */
  apiClient?: AcpApiClient;
  queryClient?: QueryClient;
  transport?: AcpTransport;
  dispatcher?: AcpEventDispatcher;
  /** Shows a conversation for a plug-in's page. */
  onOpenConversation?: ((id: string) => void) | undefined;
  children: ReactNode;
}

/** Gives the screens below it their way to the service. What isn't handed in is made here. */
export function AcpProvider({ apiBaseUrl = "", children, ...given }: AcpProviderProps) {
  const queryClient = useMemo(() => given.queryClient ?? createQueryClient(), [given.queryClient]);
  const apiClient = useMemo(
    () => given.apiClient ?? createAcpApiClient({ baseUrl: apiBaseUrl }),
    [given.apiClient, apiBaseUrl],
  );
  // A dispatcher made here is bound to the query client, so it is made anew whenever that one
  // changes.
  const dispatcher = useMemo(
    () => given.dispatcher ?? createAcpEventDispatcher({ queryClient }),
    [given.dispatcher, queryClient],
  );
  const outerClients = useContext(ServiceClientsContext);
  // Clients from a provider further up stay reachable, but one of the same name made here takes
  // precedence because it is spread last.
  const serviceClients = useMemo(
    () => ({ ...outerClients, ...createServiceClients(apiBaseUrl) }),
    [outerClients, apiBaseUrl],
  );
  const pluginHost = usePluginHost(given.onOpenConversation);

  return (
    <QueryClientProvider client={queryClient}>
      <AcpApiClientContext value={apiClient}>
        <ServiceClientsContext value={serviceClients}>
          <PluginClientProviders baseUrl={apiBaseUrl} host={pluginHost}>
            <AcpTransportContext value={given.transport ?? apiClient}>
              <AcpEventDispatcherContext value={dispatcher}>{children}</AcpEventDispatcherContext>
            </AcpTransportContext>
          </PluginClientProviders>
        </ServiceClientsContext>
      </AcpApiClientContext>
    </QueryClientProvider>
  );
}

/** What plug-ins' screens can ask of the window. */
function usePluginHost(
  openConversation: AcpProviderProps["onOpenConversation"],
): ClientProviderProps["host"] {
  const { t } = useTranslation();
  return useMemo(
    () => ({
      // A route without a title key is shown under the route itself as its title. The store is
      // read at the time of the call, so the host object needn't change with it.
      openApp(route, { remount = false } = {}) {
        const titleKey = appEntryTitleKey(route);
        useFileViewerStore.getState().openPluginApp(route, titleKey ? t(titleKey) : route, { remount });
      },
      ...(openConversation && { openConversation }),
    }),
    [t, openConversation],
  );
}
