import { type QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { type ReactNode, useContext, useMemo } from "react";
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
  apiClient?: AcpApiClient;
  queryClient?: QueryClient;
  transport?: AcpTransport;
  dispatcher?: AcpEventDispatcher;
  children: ReactNode;
}

/** Gives the screens below it their way to the service. What isn't handed in is made here. */
export function AcpProvider({ apiBaseUrl = "", children, ...given }: AcpProviderProps) {
  const queryClient = useMemo(() => given.queryClient ?? createQueryClient(), [given.queryClient]);
  const apiClient = useMemo(
    () => given.apiClient ?? createAcpApiClient({ baseUrl: apiBaseUrl }),
    [given.apiClient, apiBaseUrl],
  );
  const dispatcher = useMemo(
    () => given.dispatcher ?? createAcpEventDispatcher({ queryClient }),
    [given.dispatcher, queryClient],
  );
  const outerClients = useContext(ServiceClientsContext);
  const serviceClients = useMemo(
    () => ({ ...outerClients, ...createServiceClients(apiBaseUrl) }),
    [outerClients, apiBaseUrl],
  );

  return (
    <QueryClientProvider client={queryClient}>
      <AcpApiClientContext value={apiClient}>
        <ServiceClientsContext value={serviceClients}>
          <AcpTransportContext value={given.transport ?? apiClient}>
            <AcpEventDispatcherContext value={dispatcher}>{children}</AcpEventDispatcherContext>
          </AcpTransportContext>
        </ServiceClientsContext>
      </AcpApiClientContext>
    </QueryClientProvider>
  );
}
