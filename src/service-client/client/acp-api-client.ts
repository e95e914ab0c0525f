/*
 * Turns calls about agents, conversations, workspaces, folder trust and git into HTTP requests to
 * the service and returns the parsed answers. These methods go through `call`, which joins the
 * path to `baseUrl`, sends a JSON body if there is one and throws AcpHttpError when the status is
 * not a success. Uploading, message streaming and event subscriptions are imported functions with
 * `baseUrl` bound as their first argument, so they pass by `call` and its error handling.
 */
import type {
  AgentConfig,
  AgentConfigInput,
  AgentListItem,
  ConfigOption,
  Conversation,
  CreateConversationBody,
  Page,
  PendingQueueItem,
  SessionInfo,
  Workspace,
} from "#service-api/conversations.ts";
import type { GitBranch, GitCommitDetail, GitLogEntry, GitStatus, GitWorktree } from "#service-api/git.ts";
import type {
  ConversationMessage,
  ElicitationCreatePayload,
  PermissionRequestPayload,
} from "#service-api/messages.ts";
import { subscribeConversationEvents } from "../streams/conversation-stream.ts";
import { subscribeGlobalEvents } from "../streams/global-stream.ts";
import { postMessageStream } from "../streams/turn-stream.ts";
import { joinUrl } from "./service-address.ts";
import { AcpHttpError } from "./service-errors.ts";
import { uploadFile } from "./upload-file.ts";

/**
 * Derived from the factory's return value, so a method added or changed there changes this type,
 * and with it the transport type picked from it.
 */
export type AcpApiClient = ReturnType<typeof createAcpApiClient>;

export interface CreateConversationInput {
  /** The agent. */
  backend?: string;
  /** The project's folder; empty for a conversation without a project. */
  cwd: string;
  workspaceId?: string;
  /**
   * The element type `never` lets only an empty array through.
   */
  mcpServers: never[];
  name?: string;
  model?: CreateConversationBody["model"];
  /**
   * Spread last into the body's `extra`, so a key such as `workspace` given here replaces the one
   * derived from `cwd`.
   */
  extra?: Record<string, unknown>;
}

/** The oldest request of a conversation that the user hasn't answered. */
export type PendingRequest =
  ({ kind: "permission" } & PermissionRequestPayload) | ({ kind: "elicitation" } & ElicitationCreatePayload);

/** Everything that the pages ask the service about conversations, one method for each route. */
export function createAcpApiClient({
  baseUrl = "",
  fetchImpl = (input, init) => fetch(input, init),
}: {
  baseUrl?: string;
  /**
   * Used by `call` only; the bound upload and stream functions don't receive it. The default is a
   * wrapper that looks up the global `fetch` at each call, so a global replaced later still takes
   * effect.
   */
  fetchImpl?: typeof fetch;
} = {}) {
  // Only an `undefined` body is left out, together with its content type; `null` would be sent as
  // JSON. A rejection of `fetchImpl` itself, such as an abort or a network failure, reaches the
  // caller unchanged and not as an AcpHttpError.
  async function call<T = void>(
    method: string,
    path: string,
    body?: unknown,
    signal?: AbortSignal,
  ): Promise<T> {
    const response = await fetchImpl(joinUrl(baseUrl, path), {
      method,
      ...(signal && { signal }),
      ...(body !== undefined && {
        headers: { "content-type": "application/json" },
        body: JSON.stringify(body),
      }),
    });
    // The body is read before the status is checked, so that the error can carry what the service
    // said. Reading it as text also lets an empty answer through, where `response.json()` would
    // throw.
    const value = parseBody(await response.text());
    if (!response.ok) throw new AcpHttpError(method, path, response.status, value);
    // The cast checks nothing at run time: `T` is the caller's word for what the route returns.
    return value as T;
  }
  const get = <T>(path: string, signal?: AbortSignal) => call<T>("GET", path, undefined, signal);
  // Encoding keeps an id within one segment of the path: "a/b" becomes "a%2Fb" and can't reach
  // another route.
  const conversation = (id: string) => `/api/conversations/${encodeURIComponent(id)}`;
  const agent = (id: string) => `/api/agents/${encodeURIComponent(id)}`;

  return {
    listAgents: () => get<AgentListItem[]>("/api/agents"),
    listAgentConfigs: () => get<AgentConfig[]>("/api/agents/config"),
    setActiveAgent: (agentId: string) => call("PUT", "/api/agents/active", { agentId }),
    createAgent: (record: AgentConfigInput) => call<AgentConfig>("POST", "/api/agents", record),
    updateAgent: (id: string, patch: AgentConfigInput) => call<AgentConfig>("PATCH", agent(id), patch),
    deleteAgent: (id: string) => call("DELETE", agent(id)),
    initializeAgent: (id: string) => call<unknown>("POST", `${agent(id)}/initialize`),
    // Without a folder, or with an empty one, the whole query is left out instead of sending
    // `cwd=`.
    getAgentSessionInfo: (id: string, cwd?: string, signal?: AbortSignal) =>
      get<SessionInfo>(`${agent(id)}/session-info${cwd ? query({ cwd }) : ""}`, signal),

    // An empty or absent `workspaceId` sends no filter: `listConversations(0, 20)` asks for
    // "?offset=0&limit=20".
    listConversations: (offset: number, limit: number, workspaceId?: string) =>
      get<Page<Conversation>>(
        `/api/conversations${query({ offset, limit, ...(workspaceId && { workspace: workspaceId }) })}`,
      ),
    searchConversations: (q: string, offset: number, limit: number) =>
      get<Page<Conversation>>(`/api/conversations/search${query({ q, offset, limit })}`),
    listWaitingConversations: () => get<Conversation[]>("/api/conversations/waiting"),
    createConversation: (input: CreateConversationInput) =>
      call<Conversation>("POST", "/api/conversations", creationBody(input)),
    getConversation: (id: string) => get<Conversation>(conversation(id)),
    findConversationByCwd: (cwd: string) =>
      get<Conversation | null>(`/api/conversations/by-cwd${query({ cwd })}`),
    renameConversation: (id: string, name: string) => call("PATCH", conversation(id), { name }),
    deleteConversation: (id: string) => call("DELETE", conversation(id)),
    warmupConversation: (id: string) => call("POST", `${conversation(id)}/warmup`),
    getMessages: (id: string) => get<ConversationMessage[]>(`${conversation(id)}/messages`),
    // The wire name is `turn_id`, unlike the camel case of the other bodies here.
    cancelTurn: (id: string, turnId: string) =>
      call("POST", `${conversation(id)}/cancel`, { turn_id: turnId }),
    respondPermission: (id: string, requestId: string, optionId: string) =>
      call("POST", `${conversation(id)}/permission`, { requestId, optionId }),
    // When `content` is absent, `JSON.stringify` drops the key, so the service sees only the
    // request id and the action.
    respondElicitation: (
      id: string,
      requestId: string,
      action: "accept" | "cancel",
      content?: Record<string, unknown>,
    ) => call("POST", `${conversation(id)}/elicitation`, { requestId, action, content }),
    // An empty answer comes back as `undefined` through `parseBody`, which is how "nothing
    // pending" fits the type.
    getPendingRequest: (id: string) => get<PendingRequest | undefined>(`${conversation(id)}/pending-request`),
    getSessionInfo: (id: string) => get<SessionInfo>(`${conversation(id)}/session-info`),
    setConfigOption: (id: string, configId: string, value: string) =>
      call<{ configOptions: ConfigOption[] }>("POST", `${conversation(id)}/config-option`, {
        configId,
        value,
      }),
    enqueuePendingMessage: (id: string, item: Omit<PendingQueueItem, "id">) =>
      call("POST", `${conversation(id)}/queue`, item),
    deletePendingMessage: (id: string, itemId: string) =>
      call("DELETE", `${conversation(id)}/queue/${encodeURIComponent(itemId)}`),
    steerPendingMessage: (id: string, itemId: string) =>
      call<{ message: ConversationMessage }>(
        "POST",
        `${conversation(id)}/queue/${encodeURIComponent(itemId)}/steer`,
      ),

    // The service wraps the list in an object; this unwraps it, as do the git methods for status,
    // branches, log, commit detail and worktrees.
    listUnapprovedSettings: async (cwd: string) =>
      (await get<{ unapproved: string[] }>(`/api/folder-trust${query({ cwd })}`)).unapproved,
    trustFolder: (cwd: string) => call("POST", "/api/folder-trust", { cwd }),

    listWorkspaces: () => get<Workspace[]>("/api/workspaces"),
    createWorkspace: (input: Omit<Workspace, "id">) => call<Workspace>("POST", "/api/workspaces", input),
    updateWorkspace: (id: string, patch: Partial<Omit<Workspace, "id">>) =>
      call<Workspace>("PATCH", `/api/workspaces/${id}`, patch),
    deleteWorkspace: (id: string) => call("DELETE", `/api/workspaces/${id}`),

    getStatus: async (cwd: string) =>
      (await get<{ status: GitStatus }>(`/api/git/status${query({ cwd })}`)).status,
    listBranches: async (cwd: string) =>
      (await get<{ branches: GitBranch[] }>(`/api/git/branches${query({ cwd })}`)).branches,
    // A limit of 0 is falsy and so is left out just like a missing one.
    getLog: async (cwd: string, limit?: number) =>
      (await get<{ entries: GitLogEntry[] }>(`/api/git/log${query({ cwd, ...(limit && { limit }) })}`))
        .entries,
    getCommitDetail: async (cwd: string, sha: string) =>
      (
        await get<{ detail: GitCommitDetail }>(
          `/api/git/commit-detail/${encodeURIComponent(sha)}${query({ cwd })}`,
        )
      ).detail,
    // `query` takes strings and numbers only, so the flag travels as 1 or 0. It is sent in both
    // cases.
    getFileDiff: (cwd: string, path: string, staged: boolean) =>
      get<{ diff: string }>(`/api/git/diff${query({ cwd, path, staged: staged ? 1 : 0 })}`),
    checkout: (input: { cwd: string; branch: string }) => call("POST", "/api/git/checkout", input),
    commit: (input: { cwd: string; message: string; paths?: string[] }) =>
      call("POST", "/api/git/commit", input),
    push: (input: { cwd: string }) => call("POST", "/api/git/push", input),
    listWorktrees: async (cwd: string) =>
      (await get<{ worktrees: GitWorktree[] }>(`/api/git/worktrees${query({ cwd })}`)).worktrees,
    deriveWorktree: (input: { cwd: string; branch: string }) =>
      call<GitWorktree>("POST", "/api/git/worktrees/derive", input),
    openWorktree: (input: { cwd: string; path: string }) =>
      call<GitWorktree>("POST", "/api/git/worktrees/open", input),
    // Sends a JSON body with DELETE, unlike the other deletions, which name their target in the
    // path.
    removeWorktree: (input: { cwd: string; path: string; force?: boolean }) =>
      call("DELETE", "/api/git/worktrees", input),

    uploadFile: uploadFile.bind(undefined, baseUrl),
    streamMessage: postMessageStream.bind(undefined, baseUrl),
    subscribeConversationEvents: subscribeConversationEvents.bind(undefined, baseUrl),
    subscribeGlobalEvents: subscribeGlobalEvents.bind(undefined, baseUrl),
  };
}

/**
 * Encodes values but not names, so names must be plain literals: `{ cwd: "/a b" }` gives
 * "?cwd=%2Fa%20b". An empty record still gives "?". Callers leave out optional parameters
 * beforehand, since an `undefined` value would be sent as that word.
 */
function query(parameters: Record<string, string | number>): string {
  const pairs = Object.entries(parameters).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return `?${pairs.join("&")}`;
}

/**
 * Never throws: an empty body gives `undefined`, and text that isn't JSON is returned as it
 * stands. A proxy's HTML page with an error status therefore still ends as an AcpHttpError, not as
 * a syntax error.
 */
function parseBody(text: string): unknown {
  if (text === "") return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/**
 * Maps the flat input to the body of the creation route. `name` falls back to `cwd` only when
 * absent, so an empty name is kept, while an empty `backend` or `workspaceId` is dropped. The
 * input also goes along whole under `acp`, so its fields appear twice in the request.
 */
function creationBody(input: CreateConversationInput): CreateConversationBody {
  const { backend, cwd, workspaceId, model } = input;
  return {
    type: "acp",
    name: input.name ?? cwd,
    extra: {
      ...(backend && { backend }),
      workspace: cwd,
      ...(workspaceId && { workspaceId }),
      ...input.extra,
    },
    ...(model && { model }),
    acp: input,
  };
}
