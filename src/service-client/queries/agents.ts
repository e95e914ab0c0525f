import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import type { AgentListItem } from "#service-api/conversations.ts";
import { useAcpApiClient } from "../client-context.ts";
import { acpQueryKeys } from "./query-keys.ts";

/** How long a list is taken for current. Events of the service refresh it sooner. */
export const LIST_STALE_MS = 60_000;

export function useAgents() {
  const api = useAcpApiClient();
  return useQuery({ queryKey: acpQueryKeys.agents, queryFn: api.listAgents, staleTime: LIST_STALE_MS });
}

/** Those that can answer, and the one that new conversations begin with. */
export function usableAgents(all: readonly AgentListItem[]) {
  const agents = all.filter(({ available, enabled }) => available !== false && enabled !== false);
  return { agents, agent: agents.find(({ active }) => active) ?? agents[0] };
}

/** Everything that changes agents. Each change is done when the lists show it, and a failed one rejects. */
export function useAgentMutations() {
  const api = useAcpApiClient();
  const queryClient = useQueryClient();
  return useMemo(() => {
    function telling<Args extends unknown[], Answer>(change: (...args: Args) => Promise<Answer>) {
      return async (...args: Args): Promise<Answer> => {
        const answer = await change(...args);
        const lists = [acpQueryKeys.agents, acpQueryKeys.agentConfigs];
        await Promise.all(lists.map((queryKey) => queryClient.invalidateQueries({ queryKey })));
        return answer;
      };
    }
    return {
      createAgent: telling(api.createAgent),
      updateAgent: telling(api.updateAgent),
      deleteAgent: telling(api.deleteAgent),
      /** New conversations begin with it. */
      setActiveAgent: telling(api.setActiveAgent),
    };
  }, [api, queryClient]);
}

/** The same for a menu, which shows the choice before the service has answered, and takes it back after a failure. */
export function useActivateAgent() {
  const { setActiveAgent } = useAgentMutations();
  const queryClient = useQueryClient();
  return useMutation({
    mutationFn: setActiveAgent,
    onMutate: (id) => {
      const before = queryClient.getQueryData<AgentListItem[]>(acpQueryKeys.agents);
      queryClient.setQueryData(
        acpQueryKeys.agents,
        before?.map((agent) => ({ ...agent, active: agent.id === id })),
      );
      return before;
    },
    onError: (_error, _id, before) => queryClient.setQueryData(acpQueryKeys.agents, before),
  });
}

export function useAgentConfigs() {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.agentConfigs,
    queryFn: api.listAgentConfigs,
    staleTime: LIST_STALE_MS,
  });
}

/** Proves that the agent starts and answers. */
export function useAgentInit(agentId: string | undefined) {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.agentInit(agentId ?? ""),
    // A query must have a value, and this answer may be empty.
    queryFn: async () => (await api.initializeAgent(agentId ?? "")) ?? null,
    enabled: Boolean(agentId),
    retry: 2,
    refetchOnWindowFocus: ONLY_AFTER_FAILURE,
  });
}

/** Asking an agent starts it, which a look at the window is no reason for. */
const ONLY_AFTER_FAILURE = (query: { state: { status: string } }) => query.state.status === "error";

/** What the agent offers in a folder, before there is a conversation. */
export function useAgentSessionInfo(agentId: string | undefined, cwd: string | undefined, enabled = true) {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.agentSessionInfo(agentId ?? "", cwd ?? ""),
    // Once nobody looks any more the agent needn't answer, and has more time for the first prompt.
    queryFn: ({ signal }) => api.getAgentSessionInfo(agentId ?? "", cwd, signal),
    enabled: Boolean(agentId) && enabled,
    // In another folder the agent offers much the same; another agent doesn't.
    placeholderData: (previous, query) => (query?.queryKey[2] === agentId ? previous : undefined),
    refetchOnWindowFocus: ONLY_AFTER_FAILURE,
  });
}

/** Has the conversation's agent started while its user still writes. Should it fail, whoever sends is told why. */
export function useAgentWarmUp(conversationId: string): () => void {
  const { warmupConversation } = useAcpApiClient();
  return () => void warmupConversation(conversationId).catch(() => {});
}
