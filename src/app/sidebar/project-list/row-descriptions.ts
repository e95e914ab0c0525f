import { folderHints } from "#agent/view/projects/folder-hints.ts";
import { type Conversation, NO_PROJECT_ID, type Workspace } from "#service-api/conversations.ts";

/** What is known of a list of conversations that is loaded page by page. */
export interface LoadedConversations {
  items: readonly Conversation[];
  loadedPages: number;
  hasNextPage: boolean;
  /** The first page or a further one is on its way; a quiet refresh doesn't count. */
  isLoading: boolean;
  hasFailed: boolean;
}

/** What the most urgent conversation behind a row waits for. */
export type HiddenWait = "approval" | "waiting";

/** One row of the sidebar's list. Its key stays the same whatever happens to the rows around it. */
export type ListRow = { key: string; hides?: HiddenWait } & (
  | { kind: "header"; group: "projects" | "chats"; collapsed: boolean }
  | { kind: "gap" }
  | { kind: "noProjects" }
  | { kind: "workspace"; workspace: Workspace; expanded: boolean; hint: string | undefined }
  | { kind: "session"; session: Conversation; workspaceId: string }
  /** Stands where conversations would. */
  | { kind: "loading" | "empty"; workspaceId: string }
  /** Likewise, or below the projects that aren't there. */
  | { kind: "failed"; workspaceId?: string }
  | { kind: "pager"; workspaceId: string; showLoadMore: boolean; showCollapse: boolean; isLoading: boolean }
);

export interface ListInput {
  /** Undefined until the service has told them. */
  projects: readonly Workspace[] | undefined;
  projectsFailed: boolean;
  projectsCollapsed: boolean;
  expandedProjectIds: readonly string[];
  /** By project; those without a project stand under `NO_PROJECT_ID`. */
  conversations: ReadonlyMap<string, LoadedConversations>;
  chatsCollapsed: boolean;
  /** All conversations that wait for the user. */
  waiting: readonly Conversation[];
}

/** The whole list: the projects with their conversations, then the conversations without a project. */
export function buildListRows(input: ListInput): ListRow[] {
  const rows = describeRows(input);
  const shown = new Set(rows.flatMap((row) => (row.kind === "session" ? [row.session.id] : [])));
  for (const conversation of input.waiting) {
    if (shown.has(conversation.id)) continue;
    const row = rowThatHides(conversation, rows);
    if (row && row.hides !== "approval") row.hides = STATES_OF_WAITING[conversation.status];
  }
  return rows;
}

const STATES_OF_WAITING: Partial<Record<Conversation["status"], HiddenWait>> = {
  waiting_approval: "approval",
  waiting_reply: "waiting",
};

/** The nearest one that a click opens on the way to the conversation. */
function rowThatHides({ extra }: Conversation, rows: readonly ListRow[]): ListRow | undefined {
  const workspaceId = extra.workspaceId ?? NO_PROJECT_ID;
  const group = workspaceId === NO_PROJECT_ID ? "chats" : "projects";
  return (
    rows.find((row) => row.kind === "pager" && row.workspaceId === workspaceId) ??
    rows.find((row) => row.kind === "workspace" && row.workspace.id === workspaceId && !row.expanded) ??
    rows.find((row) => row.kind === "header" && row.group === group && row.collapsed)
  );
}

function describeRows(input: ListInput): ListRow[] {
  const { projectsCollapsed, conversations, chatsCollapsed } = input;
  return [
    { key: "p:header", kind: "header", group: "projects", collapsed: projectsCollapsed },
    ...(projectsCollapsed ? [] : buildProjectRows(input)),
    { key: "panel-gap", kind: "gap" },
    { key: "s:header", kind: "header", group: "chats", collapsed: chatsCollapsed },
    ...(chatsCollapsed ? [] : buildSessionListRows(NO_PROJECT_ID, conversations.get(NO_PROJECT_ID))),
  ];
}

function buildProjectRows({
  projects,
  projectsFailed,
  expandedProjectIds,
  conversations,
}: ListInput): ListRow[] {
  if (!projects?.length) {
    const isEmpty = projectsFailed || projects !== undefined;
    return [
      ...(isEmpty ? [{ key: "p:no-projects", kind: "noProjects" } as const] : []),
      ...(projectsFailed ? [{ key: "p:failed", kind: "failed" } as const] : []),
    ];
  }
  const expandedIds = new Set(expandedProjectIds);
  const hints = folderHints(projects);
  return projects.flatMap((workspace): ListRow[] => {
    const { id } = workspace;
    const expanded = expandedIds.has(id);
    return [
      { key: `p:ws:${id}`, kind: "workspace", workspace, expanded, hint: hints.get(id) },
      ...(expanded ? buildSessionListRows(id, conversations.get(id)) : []),
    ];
  });
}

function buildSessionListRows(workspaceId: string, loaded: LoadedConversations | undefined): ListRow[] {
  const isChat = workspaceId === NO_PROJECT_ID;
  const keyOf = (kind: string) => (isChat ? `s:${kind}` : `p:${kind}:${workspaceId}`);
  if (!loaded?.items.length) {
    const kind = !loaded || loaded.isLoading ? "loading" : loaded.hasFailed ? "failed" : "empty";
    return [{ key: keyOf(kind), kind, workspaceId }];
  }
  const { items, hasNextPage, loadedPages, isLoading } = loaded;
  const rows = items.map((session): ListRow => {
    return { key: `${isChat ? "s" : "p:s"}:${session.id}`, kind: "session", session, workspaceId };
  });
  // A project forgets its further pages when it is collapsed; the chats have nothing else to fold them.
  const showCollapse = isChat && loadedPages > 1;
  if (hasNextPage || showCollapse) {
    const key = keyOf(isChat ? "pager" : "more");
    rows.push({ key, kind: "pager", workspaceId, showLoadMore: hasNextPage, showCollapse, isLoading });
  }
  return rows;
}
