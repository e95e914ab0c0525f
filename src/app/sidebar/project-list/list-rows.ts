import { replaceEqualDeep } from "@tanstack/react-query";
import { useMemo, useRef } from "react";
import { useServiceConnectionStore } from "#agent/stores/service-connection-store.ts";
import { type Conversation, NO_PROJECT_ID } from "#service-api/conversations.ts";
import { useWaitingConversations } from "#service-client/queries/conversations.ts";
import { useWorkspaceList } from "#service-client/queries/workspaces.ts";
import { useExpandedProjects, usePanelCollapse } from "../../stores/app-state.ts";
import { type ConversationLists, useConversationLists } from "./conversation-lists.tsx";
import { buildListRows, type ListRow } from "./row-descriptions.ts";

const NOBODY: readonly Conversation[] = [];

/** The rows as they are now, and the lists from which they are made. */
export function useListRows(): {
  rows: readonly ListRow[];
  lists: ConversationLists;
  reloadProjects(): void;
} {
  const { data: projects, isError, refetch } = useWorkspaceList();
  // While the service is away nothing has failed yet.
  const projectsFailed = useServiceConnectionStore((state) => !state.isLost) && isError;
  const { projects: projectsCollapsed, scratch: chatsCollapsed } = usePanelCollapse();
  const { expandedProjectIds } = useExpandedProjects();
  const lists = useConversationLists([
    ...(projectsCollapsed ? [] : expandedProjectIds),
    ...(chatsCollapsed ? [] : [NO_PROJECT_ID]),
  ]);
  const conversations = lists.byProject;
  const { data: waiting = NOBODY } = useWaitingConversations();
  const previous = useRef<readonly ListRow[]>([]);
  const rows = useMemo(() => {
    const next = buildListRows({
      projects,
      projectsFailed,
      projectsCollapsed,
      expandedProjectIds,
      conversations,
      chatsCollapsed,
      waiting,
    });
    // Rows that say the same as before are the same as before, so that only what has changed is drawn.
    return replaceEqualDeep(previous.current, next);
  }, [
    projects,
    projectsFailed,
    projectsCollapsed,
    expandedProjectIds,
    conversations,
    chatsCollapsed,
    waiting,
  ]);
  previous.current = rows;
  return { rows, lists, reloadProjects: () => void refetch() };
}
