/*
 * Hands the service's clients to React components through three contexts, each read by a hook that
 * throws when its provider is missing. `createServiceClients` builds the settings clients for one
 * base address, and `useServiceClient` picks one of them by name. Conversation screens go through
 * `useAcpTransport`, which takes a transport of its own if one is provided and otherwise the full
 * API client.
 */
import { createContext, useContext } from "react";
import type { AcpApiClient } from "./client/acp-api-client.ts";
import { createChannelClient } from "./client/channel-client.ts";
import { createMcpClient } from "./client/mcp-client.ts";
import { createModelsClient } from "./client/models-client.ts";
import { createPluginsClient } from "./client/plugins-client.ts";
import { createSkillsClient } from "./client/skills-client.ts";
import { createSpecialistsClient } from "./client/specialists-client.ts";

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
export type ServiceClients = ReturnType<typeof createServiceClients>;

/**
 * Builds new client objects on each call, so keep the result rather than calling this on every
 * render. The keys are the names that `useServiceClient` accepts.
 */
export function createServiceClients(baseUrl: string) {
  return {
    skills: createSkillsClient({ baseUrl }),
    specialists: createSpecialistsClient({ baseUrl }),
    models: createModelsClient({ baseUrl }),
    channel: createChannelClient({ baseUrl }),
    mcp: createMcpClient({ baseUrl }),
    plugin: createPluginsClient({ baseUrl }),
  };
}

export const AcpApiClientContext = createContext<AcpApiClient | undefined>(undefined);
export const AcpTransportContext = createContext<AcpTransport | undefined>(undefined);
/**
 * Partial, so a host or test can provide just the clients its screens use; a missing one fails
 * only when its hook runs.
 */
export const ServiceClientsContext = createContext<Partial<ServiceClients>>({});

export function useAcpApiClient(): AcpApiClient {
  const client = useContext(AcpApiClientContext);
  if (!client) throw new Error("AcpApiClientProvider is missing");
  return client;
}

/**
 * Both contexts are read before the check, so the hooks run in the same order on every render. An
 * AcpApiClient alone is enough, since it has all the methods of a transport.
 */
export function useAcpTransport(): AcpTransport {
  const client = useContext(AcpApiClientContext);
  const transport = useContext(AcpTransportContext) ?? client;
  if (!transport) throw new Error("AcpClientProvider is missing");
  return transport;
}

export function useServiceClient<N extends keyof ServiceClients>(name: N): ServiceClients[N] {
  const client = useContext(ServiceClientsContext)[name];
  if (!client) throw new Error("AcpClientProvider is missing");
  return client;
}

export const useSkillsClient = () => useServiceClient("skills");
export const useSpecialistsClient = () => useServiceClient("specialists");
export const useModelsClient = () => useServiceClient("models");
export const useChannelClient = () => useServiceClient("channel");
export const useMcpClient = () => useServiceClient("mcp");
export const usePluginClient = () => useServiceClient("plugin");
