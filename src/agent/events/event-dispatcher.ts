/*
 * Routes an agent's event by its name to a handler that writes to the message, runtime or queue
 * store, then runs the effects on it. Permission and elicitation requests are also saved to
 * storage under their session, and a resolved event clears them. The end of a turn marks the
 * cached conversation and session info stale. An update can come from the window's own stream or,
 * with `runtimeOnly`, from a turn elsewhere; the latter changes the runtime but leaves the
 * transcript alone. The stores are shared by the whole window, so the dispatcher keeps no state of
 * its own.
 */
import type { QueryClient } from "@tanstack/react-query";
import type { AcpEvent, ConversationFrameName, ConversationFrames } from "#service-api/events.ts";
import { acpQueryKeys } from "#service-client/queries/query-keys.ts";
import type { ConnectionStatus } from "#service-client/streams/conversation-stream.ts";
import { normalizeSubAgentFleet } from "#transcript/sub-agent-fleet.ts";
import { readTurnFailure } from "#transcript/turn-end.ts";
import { isAtRest, serviceStatus } from "../queries/service-status.ts";
import { liveFleets } from "../stores/live-data-marks.ts";
import { useMessageStore } from "../stores/message-store.ts";
import { usePendingQueueStore } from "../stores/pending-queue-store.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";
import { requestClosed } from "./conversation-state.ts";
import { fileTreeRefreshEffect } from "./file-tree-refresh.ts";
import { acquireLocalStream, hasLocalStream } from "./local-streams.ts";
import { clearPendingRequest, type RequestStorage, savePendingRequest } from "./pending-request.ts";

export interface DispatchOptions {
  /** For updates of a turn that this window doesn't stream: its transcript comes from the service. */
  runtimeOnly?: boolean;
}

/** Turns what an agent does into what a page shows. What the window itself does: `conversation-state.ts`. */
export interface AcpEventDispatcher {
  dispatch(conversationId: string, event: AcpEvent, options?: DispatchOptions): void;
  hasLocalStream(conversationId: string): boolean;
  acquireLocalStream(conversationId: string): () => void;
  setConnectionStatus(conversationId: string, status: ConnectionStatus): void;
}

/** Called after every event, also after those that change no store. */
export type DispatcherEffect = (
  conversationId: string,
  event: AcpEvent,
  context: { queryClient: QueryClient; options: DispatchOptions },
) => void;

export function createAcpEventDispatcher({
  queryClient,
  storage = windowStorage,
  effects = [fileTreeRefreshEffect],
}: {
  queryClient: QueryClient;
  /**
   * Asked at each save and clear, not once at creation. When it gives undefined, requests are
   * shown but not persisted.
   */
  storage?: () => RequestStorage | undefined;
  effects?: DispatcherEffect[];
}): AcpEventDispatcher {
  const messages = useMessageStore.getState;
  const runtimes = useAcpRuntimeStore.getState;

  const handlers: Partial<{
    [N in ConversationFrameName]: (
      conversationId: string,
      payload: ConversationFrames[N],
      options: DispatchOptions,
    ) => void;
  }> = {
    "session/update"(id, payload, { runtimeOnly = false }) {
      if (!runtimeOnly) messages().applySessionNotification(payload);
      // An update may trail in after a turn elsewhere has ended, so the service's status is
      // consulted. For the window's own stream this is false without a look.
      const isTurnOver = runtimeOnly && isAtRest(serviceStatus(queryClient, id));
      runtimes().applySessionNotification(payload, { isTurnOver });
    },
    "session/user_message"(id, { message }) {
      messages().addUserMessage(id, message);
    },
    "session/request_permission"(_id, payload) {
      messages().applyPermissionRequest(payload);
      // Filed under the payload's session, not the id passed in. Without a tool call the request's
      // own id serves as the call id.
      save(payload.sessionId, {
        kind: "permission",
        payload,
        callId: payload.toolCall?.toolCallId ?? String(payload.requestId),
        savedAt: Date.now(),
      });
    },
    "session/elicitation_create"(_id, payload) {
      // Must be read before the elicitation is applied below, which would otherwise be the last
      // entry itself. An empty transcript gives an empty anchor.
      const anchorMessageId = messages().getMessages(payload.sessionId).at(-1)?.id ?? "";
      save(payload.sessionId, { kind: "elicitation", payload, anchorMessageId, savedAt: Date.now() });
      messages().applyElicitationCreate(payload);
    },
    "session/request_permission_resolved"(id, { requestId }) {
      // This also remembers the request's id, so that `openRequestFound` doesn't put it back on
      // screen from an answer fetched earlier.
      requestClosed(id, requestId);
      clear(id);
    },
    "session/elicitation_create_resolved"(id, { requestId }) {
      requestClosed(id, requestId);
      clear(id);
    },
    "session/prompt/complete"(id, { sessionId, response, editedFiles }) {
      // A turn that ran elsewhere isn't in this transcript yet; the service's copy of it comes with its end marked.
      if (hasLocalStream(id)) messages().applyPromptResponse(sessionId, response);
      runtimes().applyPromptResponse(sessionId, response);
      runtimes().markUnread(sessionId);
      if (editedFiles?.length) messages().applyTurnEditedFiles(sessionId, editedFiles);
      void queryClient.invalidateQueries({ queryKey: acpQueryKeys.conversation(id) });
      // An agent may have changed its mode by itself, after a plan for example.
      void queryClient.invalidateQueries({ queryKey: acpQueryKeys.sessionInfo(id) });
    },
    error(id, payload) {
      const error = payload.message || "Turn failed";
      // Standing after the spread, `error` replaces a field of that name in the payload. It is the
      // fallback text when the message is missing or empty.
      messages().markAssistantFailed(id, readTurnFailure({ ...payload, error }));
      runtimes().markSendFailed(id, error);
    },
    "queue/update"(id, { items }) {
      usePendingQueueStore.getState().setItems(id, items);
    },
    "subagents/update"(id, { items }) {
      // From here on `recordFetched` leaves the fleet alone, since a fetched record may be older
      // than this event. `conversationUnfollowed` lifts the mark again.
      liveFleets.add(id);
      runtimes().setSubAgentFleet(id, normalizeSubAgentFleet(items));
    },
  };

  function save(conversationId: string, record: Parameters<typeof savePendingRequest>[2]) {
    const target = storage();
    if (target) savePendingRequest(target, conversationId, record);
  }
  function clear(conversationId: string) {
    const target = storage();
    if (target) clearPendingRequest(target, conversationId);
  }

  return {
    hasLocalStream,
    acquireLocalStream,
    dispatch(conversationId, event, options = {}) {
      const handle = handlers[event.name as ConversationFrameName] as
        | ((id: string, payload: unknown, options: DispatchOptions) => void)
        | undefined;
      // An event without a handler is skipped here but still reaches the effects. A missing
      // payload becomes an empty object, because several handlers destructure theirs.
      handle?.(conversationId, event.payload ?? {}, options);
      // These run last, so an effect that reads a store finds the event already applied.
      for (const effect of effects) effect(conversationId, event, { queryClient, options });
    },
    setConnectionStatus: (id, status) => runtimes().setConnectionStatus(id, status),
  };
}

export function windowStorage(): RequestStorage | undefined {
  return typeof window === "undefined" ? undefined : window.localStorage;
}
