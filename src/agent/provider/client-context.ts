/*
 * Defines the contexts that carry the service's clients and the hooks that read them. The
 * transport is a narrower view of the main client: when no separate one is provided, the main
 * client serves as the transport. The hooks throw when they find nothing, so callers never have to
 * handle a missing client.
 */
import { createContext, useContext } from "react";
import type { AcpApiClient } from "../client/acp-api-client.ts";
import { createModelsClient } from "../client/models-client.ts";

/** What a conversation's screens use of the service; a test or another host may put its own in place. */
export type AcpTransport = Pick<
  AcpApiClient,
  | "streamMessage"
  | "uploadFile"
  | "getMessages"
  | "cancelTurn"
  | "respondPermission"
  | "respondElicitation"
  | "getPendingRequest"
  | "subscribeConversationEvents"
  | "enqueuePendingMessage"
  | "deletePendingMessage"
  | "steerPendingMessage"
>;

/** The clients of the settings pages. */
export interface ServiceClients {
  models: ReturnType<typeof createModelsClient>;
}

export function createServiceClients(baseUrl: string): ServiceClients {
  return { models: createModelsClient({ baseUrl }) };
}

export const AcpApiClientContext = createContext<AcpApiClient | undefined>(undefined);
export const AcpTransportContext = createContext<AcpTransport | undefined>(undefined);
/**
 * Partial and empty by default, so that a missing client shows up in `useServiceClient` and not as
 * a type that promises too much.
 */
export const ServiceClientsContext = createContext<Partial<ServiceClients>>({});

export function useAcpApiClient(): AcpApiClient {
  const client = useContext(AcpApiClientContext);
  if (!client) throw new Error("AcpApiClientProvider is missing");
  return client;
}

export function useAcpTransport(): AcpTransport {
  const client = useContext(AcpApiClientContext);
  const transport = useContext(AcpTransportContext) ?? client;
  if (!transport) throw new Error("AcpClientProvider is missing");
  return transport;
}

/**
 * The name fixes the result's type: `"models"` gives the models client.
 */
export function useServiceClient<N extends keyof ServiceClients>(name: N): ServiceClients[N] {
  const client = useContext(ServiceClientsContext)[name];
  if (!client) throw new Error("AcpClientProvider is missing");
  return client;
}

export const useModelsClient = () => useServiceClient("models");
