import type { QueryClient } from "@tanstack/react-query";

/** Where the query cache keeps what the service told about conversations. Screens refresh whole families by a key's first elements. */
export const acpQueryKeys = {
  agents: ["acp", "agents"],
  agentConfigs: ["acp", "agent-configs"],
  conversation: (id: string) => ["acp", "conversation", id],
  workspaceConversations: (workspaceId: string) => ["acp", "workspace-conversations", workspaceId],
  conversationSearch: (query: string) => ["acp", "conversation-search", query],
  recentConversations: (count: number) => ["acp", "recent-conversations", count],
  waitingConversations: ["acp", "waiting-conversations"],
  sessionInfo: (id: string) => ["acp", "session-info", id],
  agentSessionInfo: (agentId: string, cwd: string) => ["acp", "agent-session-info", agentId, cwd],
  unapprovedSettings: (cwd: string) => ["acp", "unapproved-settings", cwd],
  conversationMessages: (id: string) => ["acp", "conversation-messages", id],
  workspaces: ["acp", "workspaces"],
  agentInit: (agentId: string) => ["acp", "agent", agentId, "init"],
  worktrees: (cwd: string) => ["acp", "worktrees", cwd],
  gitStatus: (cwd: string) => ["acp", "git-status", cwd],
  gitBranches: (cwd: string) => ["acp", "git-branches", cwd],
  gitLog: (cwd: string) => ["acp", "git-log", cwd],
  gitCommitDetail: (cwd: string, sha: string) => ["acp", "git-commit-detail", cwd, sha],
  gitFileDiff: (cwd: string, path: string, staged: boolean) => ["acp", "git-file-diff", cwd, path, staged],
} as const;

/** The families of lists in which a conversation may stand. */
const CONVERSATION_LIST_FAMILIES = [
  "workspace-conversations",
  "recent-conversations",
  "conversation-search",
  "waiting-conversations",
];

export function invalidateConversationLists(queryClient: QueryClient): void {
  for (const family of CONVERSATION_LIST_FAMILIES) {
    const queryKey = ["acp", family];
    const isFirst = ({ state }: { state: { data: unknown } }) => state.data === undefined;
    const awaitsFirst = queryClient.isFetching({ queryKey, predicate: isFirst }) > 0;
    const refreshed = queryClient.invalidateQueries({ queryKey });
    // A first answer that is on its way passes for the new one, though it may be older than the change.
    if (awaitsFirst) void refreshed.then(() => queryClient.invalidateQueries({ queryKey }));
  }
}
