import { type InfiniteData, keepPreviousData, useInfiniteQuery, useQuery } from "@tanstack/react-query";
import type { Conversation, Page } from "#service-api/conversations.ts";
import { useAcpApiClient, useAcpTransport } from "../client-context.ts";
import { LIST_STALE_MS } from "./agents.ts";
import { fewAtATime } from "./few-at-a-time.ts";
import { acpQueryKeys } from "./query-keys.ts";

const SEARCH_PAGE_SIZE = 20;

/** With hundreds of open projects as many lists load at once; what the user asks for must not wait behind them all. */
const projectListRequests = fewAtATime(3);

export type ConversationPages = InfiniteData<Page<Conversation>, number>;

export function useWorkspaceConversations(workspaceId: string, enabled: boolean, pageSize = 5) {
  const api = useAcpApiClient();
  return useInfiniteQuery({
    ...pagedByOffset((offset) =>
      projectListRequests(() => api.listConversations(offset, pageSize, workspaceId)),
    ),
    queryKey: acpQueryKeys.workspaceConversations(workspaceId),
    enabled,
    staleTime: LIST_STALE_MS,
  });
}

export function useConversationSearch(query: string, enabled: boolean) {
  const api = useAcpApiClient();
  return useInfiniteQuery({
    ...pagedByOffset((offset) => api.searchConversations(query, offset, SEARCH_PAGE_SIZE)),
    queryKey: acpQueryKeys.conversationSearch(query),
    enabled: enabled && query.trim() !== "",
    placeholderData: keepPreviousData,
  });
}

function pagedByOffset(load: (offset: number) => Promise<Page<Conversation>>) {
  return {
    queryFn: ({ pageParam }: { pageParam: number }) => load(pageParam),
    initialPageParam: 0,
    getNextPageParam: (last: Page<Conversation>, pages: Page<Conversation>[]) => nextOffset(last, pages),
  };
}

/** Undefined when everything is loaded. */
export function nextOffset(last: Page<unknown>, pages: readonly Page<unknown>[]): number | undefined {
  const loaded = pages.reduce((sum, page) => sum + page.items.length, 0);
  return loaded < last.total ? loaded : undefined;
}

/** Those that wait for the user, whether or not a list shows them. */
export function useWaitingConversations() {
  const api = useAcpApiClient();
  return useQuery({ queryKey: acpQueryKeys.waitingConversations, queryFn: api.listWaitingConversations });
}

export function useRecentConversations(count: number, enabled: boolean) {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.recentConversations(count),
    queryFn: () => api.listConversations(0, count),
    enabled,
    staleTime: LIST_STALE_MS,
  });
}

export function useConversation(id: string | undefined) {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.conversation(id ?? ""),
    queryFn: () => api.getConversation(id ?? ""),
    enabled: Boolean(id),
  });
}

/** Loaded once: from then on the conversation's events keep the transcript current. */
export function useConversationMessages(id: string | undefined) {
  const transport = useAcpTransport();
  return useQuery({
    queryKey: acpQueryKeys.conversationMessages(id ?? ""),
    queryFn: () => transport.getMessages(id ?? ""),
    enabled: Boolean(id),
    staleTime: Number.POSITIVE_INFINITY,
    refetchOnWindowFocus: false,
  });
}

export function useSessionInfo(id: string | undefined, enabled = true) {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.sessionInfo(id ?? ""),
    queryFn: () => api.getSessionInfo(id ?? ""),
    enabled: Boolean(id) && enabled,
    // Asking starts the agent, which a look at the window is no reason for.
    refetchOnWindowFocus: false,
  });
}
