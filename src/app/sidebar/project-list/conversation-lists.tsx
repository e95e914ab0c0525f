import { useQueryClient } from "@tanstack/react-query";
import { memo, type ReactNode, startTransition, useCallback, useEffect, useMemo, useState } from "react";
import { useServiceConnectionStore } from "#agent/stores/service-connection-store.ts";
import { type Conversation, NO_PROJECT_ID } from "#service-api/conversations.ts";
import { type ConversationPages, useWorkspaceConversations } from "#service-client/queries/conversations.ts";
import { acpQueryKeys } from "#service-client/queries/query-keys.ts";
import type { LoadedConversations } from "./row-descriptions.ts";

const PROJECT_PAGE_SIZE = 5;
const CHATS_PAGE_SIZE = 40;

interface ConversationList extends LoadedConversations {
  loadMore(): void;
}

export interface ConversationLists {
  byProject: ReadonlyMap<string, LoadedConversations>;
  /** To be mounted beside the list: one for each project whose conversations are wanted. */
  loaders: ReactNode;
  loadMore(workspaceId: string): void;
  /** Keeps the first page. */
  foldPages(workspaceId: string): void;
  /** For a project that was collapsed: the next time it begins with one page again. */
  forget(workspaceId: string): void;
}

/** The conversations of the given projects, each list loaded page by page on its own. */
export function useConversationLists(workspaceIds: readonly string[]): ConversationLists {
  const queryClient = useQueryClient();
  const [lists, setLists] = useState<ReadonlyMap<string, ConversationList>>(new Map());
  // Many lists may arrive at once. They may be drawn together, and a scrolling hand goes first.
  const onChange = useCallback(
    (id: string, list: ConversationList) =>
      startTransition(() => setLists((before) => new Map(before).set(id, list))),
    [],
  );
  return {
    byProject: lists,
    loaders: workspaceIds.map((id) => (
      <WorkspaceConversationsLoader key={id} workspaceId={id} onChange={onChange} />
    )),
    loadMore: (id) => lists.get(id)?.loadMore(),
    foldPages: (id) =>
      queryClient.setQueryData<ConversationPages>(
        acpQueryKeys.workspaceConversations(id),
        (data) => data && { pages: data.pages.slice(0, 1), pageParams: data.pageParams.slice(0, 1) },
      ),
    forget(id) {
      queryClient.removeQueries({ queryKey: acpQueryKeys.workspaceConversations(id) });
      setLists((before) => new Map([...before].filter(([other]) => other !== id)));
    },
  };
}

const WorkspaceConversationsLoader = memo(function WorkspaceConversationsLoader({
  workspaceId,
  onChange,
}: {
  workspaceId: string;
  onChange(workspaceId: string, list: ConversationList): void;
}) {
  const pageSize = workspaceId === NO_PROJECT_ID ? CHATS_PAGE_SIZE : PROJECT_PAGE_SIZE;
  const { data, isLoading, isFetchingNextPage, isError, hasNextPage, fetchNextPage, refetch } =
    useWorkspaceConversations(workspaceId, true, pageSize);
  // While the service is away nothing has failed yet: the list loads as soon as it is back.
  const isAway = useServiceConnectionStore((state) => state.isLost) && isError;
  const isWaiting = isLoading || isFetchingNextPage || isAway;
  const list = useMemo<ConversationList>(() => {
    const pages = data?.pages ?? [];
    return {
      items: withoutRepeats(pages.flatMap((page) => page.items)),
      loadedPages: pages.length,
      hasNextPage,
      isLoading: isWaiting,
      hasFailed: isError,
      loadMore: () => void (pages.length > 0 ? fetchNextPage() : refetch()),
    };
  }, [data, hasNextPage, isWaiting, isError, fetchNextPage, refetch]);
  useEffect(() => onChange(workspaceId, list), [workspaceId, list, onChange]);
  return null;
});

/** A conversation that moved up between two requests stands on both pages. */
function withoutRepeats(items: readonly Conversation[]): Conversation[] {
  return [...new Map(items.map((item) => [item.id, item])).values()];
}
