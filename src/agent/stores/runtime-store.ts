/*
 * Keeps what a window knows of conversations beside their transcripts: the state of the turn,
 * unread marks, the connection and the sub-agents. A turn usually goes from `markSendStarted`
 * ("starting") over `applySessionNotification` ("running") to `applyPromptResponse` ("idle"), with
 * `markSendFailed` and `markCancelling` as the side ways. These steps run through `changeRuntime`,
 * while the rules for the agent's reports and the end of a turn come from conversation-runtime.ts.
 * Only the unread marks are saved beyond the life of the window.
 */
import { create } from "zustand";
import { persist } from "zustand/middleware";
import type { SubAgentFleetItem } from "#service-api/conversations.ts";
import type { PromptResponse } from "#service-api/events.ts";
import { savedStorage } from "#service-client/saved-storage.ts";
import { STORAGE_KEYS } from "#service-client/storage-keys.ts";
import type { ConnectionStatus } from "#service-client/streams/conversation-stream.ts";
import {
  type ConversationRuntime,
  DEFAULT_RUNTIME,
  idleRuntime,
  reducePromptComplete,
  runtimeFromSessionUpdate,
} from "./conversation-runtime.ts";
import type { SessionNotification } from "./message-store.ts";

interface AcpRuntimeState {
  runtimeByConversation: Record<string, ConversationRuntime>;
  /** A turn has ended while its conversation wasn't on screen. */
  unreadByConversation: Record<string, true>;
  connectionByConversation: Record<string, ConnectionStatus>;
  subAgentFleetByConversation: Record<string, SubAgentFleetItem[]>;
  /** The conversation on screen. */
  activeConversationId?: string;

  getRuntime(id: string): ConversationRuntime;
  setActiveConversation(id: string | undefined): void;
  markUnread(id: string): void;
  markSendStarted(id: string): void;
  markSendFailed(id: string, text: string): void;
  applySessionNotification(notification: SessionNotification, options?: { isTurnOver?: boolean }): void;
  applyPromptResponse(id: string, response: PromptResponse | undefined): void;
  markCancelling(id: string): void;
  /** Puts back what `markCancelling` changed, unless the turn has ended meanwhile. */
  markCancelFailed(id: string, before: ConversationRuntime): void;
  forgetConversation(id: string): void;
  setConnectionStatus(id: string, status: ConnectionStatus): void;
  setSubAgentFleet(id: string, fleet: SubAgentFleetItem[]): void;
}

export const useAcpRuntimeStore = create<AcpRuntimeState>()(
  persist(
    (set, get) => {
      // Returning the same runtime means no change, which matters while an answer streams in:
      // after the first chunk has made the turn "running", further chunks don't wake the
      // subscribers. A conversation without an entry starts from the shared default, which a
      // change must not alter in place.
      function changeRuntime(id: string, change: (runtime: ConversationRuntime) => ConversationRuntime) {
        const before = get().getRuntime(id);
        const after = change(before);
        if (after === before) return;
        set((state) => ({ runtimeByConversation: { ...state.runtimeByConversation, [id]: after } }));
      }

      return {
        runtimeByConversation: {},
        unreadByConversation: {},
        connectionByConversation: {},
        subAgentFleetByConversation: {},

        getRuntime: (id) => get().runtimeByConversation[id] ?? DEFAULT_RUNTIME,
        setActiveConversation(id) {
          // Set first, so that from here on `markUnread` ignores this conversation and can't put
          // back the mark that is removed below.
          set({ activeConversationId: id });
          if (id === undefined) return;
          if (get().unreadByConversation[id]) {
            set((state) => ({ unreadByConversation: without(state.unreadByConversation, id) }));
          }
          // Opening a conversation clears the error of its last prompt. A turn that is going on
          // stays untouched.
          changeRuntime(id, (runtime) => (runtime.status === "error" ? idleRuntime() : runtime));
        },
        markUnread(id) {
          const { activeConversationId, unreadByConversation } = get();
          if (id === activeConversationId || unreadByConversation[id]) return;
          set({ unreadByConversation: { ...unreadByConversation, [id]: true } });
        },
        // Built from an idle runtime, so that the error, the notice and the turn id of the turn
        // before don't leak into the new one. Only the usage is carried over.
        markSendStarted: (id) =>
          changeRuntime(id, ({ usage }) => ({
            ...idleRuntime(usage),
            status: "starting",
            isProcessing: true,
          })),
        markSendFailed: (id, text) =>
          changeRuntime(id, ({ usage }) => ({ ...idleRuntime(usage), status: "error", error: text })),
        applySessionNotification: ({ sessionId, update }, options) =>
          changeRuntime(sessionId, (runtime) =>
            runtimeFromSessionUpdate(runtime, sessionId, update, options),
          ),
        applyPromptResponse: (id, response) =>
          changeRuntime(id, (runtime) => reducePromptComplete(runtime, response)),
        // The rest of the runtime stays. Words that still arrive from the agent don't undo this,
        // since `markRunning` keeps "cancelling"; the end of the turn does.
        markCancelling: (id) =>
          changeRuntime(id, (runtime) => ({ ...runtime, status: "cancelling", isProcessing: true })),
        // `before` must be read ahead of `markCancelling`. If a running turn was to be stopped and
        // that failed, "cancelling" becomes "running" again; if the turn ended in between, the
        // status is "idle" and stays so. Only two fields are put back, so usage reported meanwhile
        // isn't lost.
        markCancelFailed: (id, { status, isProcessing }) =>
          changeRuntime(id, (runtime) =>
            runtime.status === "cancelling" ? { ...runtime, status, isProcessing } : runtime,
          ),
        forgetConversation: (id) =>
          set((state) => ({
            runtimeByConversation: without(state.runtimeByConversation, id),
            unreadByConversation: without(state.unreadByConversation, id),
            connectionByConversation: without(state.connectionByConversation, id),
            subAgentFleetByConversation: without(state.subAgentFleetByConversation, id),
            activeConversationId: state.activeConversationId === id ? undefined : state.activeConversationId,
          })),
        setConnectionStatus(id, status) {
          const { connectionByConversation } = get();
          // A repeated status would otherwise build a new record and wake every subscriber for
          // nothing.
          if (connectionByConversation[id] === status) return;
          set({ connectionByConversation: { ...connectionByConversation, [id]: status } });
        },
        setSubAgentFleet: (id, fleet) =>
          set((state) => ({
            subAgentFleetByConversation: { ...state.subAgentFleetByConversation, [id]: fleet },
          })),
      };
    },
    {
      name: STORAGE_KEYS.acpUnread,
      version: 1,
      storage: savedStorage,
      // Runtimes, connections and fleets describe something live and would be wrong after a
      // reload, so they begin empty again.
      partialize: ({ unreadByConversation }) => ({ unreadByConversation }),
    },
  ),
);

/**
 * Copies instead of deleting, because subscribers compare records by identity. An id that isn't
 * there gives an equal copy.
 */
function without<T>(record: Record<string, T>, id: string): Record<string, T> {
  const { [id]: _, ...rest } = record;
  return rest;
}
