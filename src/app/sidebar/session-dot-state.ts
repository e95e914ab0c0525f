/*
 * Boils a conversation's status and its unread mark down to the one state its row shows. The hook
 * reads both from their stores by id, and sessionDotState chooses between them without any state
 * of its own.
 */
import { useConversationStatusStore } from "#agent/stores/conversation-status-store.ts";
import { useAcpRuntimeStore } from "#agent/stores/runtime-store.ts";
import type { ConversationStatus } from "#service-api/conversations.ts";

export type SessionDotState = "error" | "approval" | "waiting" | "running" | "paused" | "unread" | "none";

const STATES: Partial<Record<ConversationStatus, SessionDotState>> = {
  failed: "error",
  waiting_approval: "approval",
  waiting_reply: "waiting",
  running: "running",
  interrupted: "paused",
};

export function sessionDotState({
  serverStatus,
  unread,
}: {
  serverStatus?: ConversationStatus;
  unread: boolean;
}): SessionDotState {
  // A status listed in STATES wins over the unread mark: "running" stays "running" even when
  // unread. A status that is not listed, or none at all, leaves "unread" or "none".
  return (serverStatus && STATES[serverStatus]) ?? (unread ? "unread" : "none");
}

/** What went wrong stands before a conversation's name, everything else behind it. */
export function isLeadingDotState(state: SessionDotState): state is "error" | "paused" {
  return state === "error" || state === "paused";
}

/** Follows the conversation's newest status; `fallback` is that of its record. */
export function useSessionDotState(id: string, fallback: ConversationStatus): SessionDotState {
  const serverStatus = useConversationStatusStore((state) => state.statusByConversation[id]) ?? fallback;
  const unread = useAcpRuntimeStore((state) => state.unreadByConversation[id] ?? false);
  return sessionDotState({ serverStatus, unread });
}
