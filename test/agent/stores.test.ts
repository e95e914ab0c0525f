/*
 * Checks the rules by which the stores keep, mark and drop what belongs to a conversation, and two
 * small functions for notices and paging. The stores are shared by the tests and aren't reset in
 * between, so each test uses conversation ids of its own.
 */
import "./page-globals.ts";
import { QueryClient } from "@tanstack/react-query";
import { expect, test } from "vitest";
import { conversationOpened } from "#agent/events/conversation-state.ts";
import { conversationNoticeKind } from "#agent/events/status-notices.ts";
import { useMessageStore } from "#agent/stores/message-store.ts";
import { useAcpRuntimeStore } from "#agent/stores/runtime-store.ts";
import type { ConversationStatus } from "#service-api/conversations.ts";
import { nextOffset } from "#service-client/queries/conversations.ts";
import { acpQueryKeys } from "#service-client/queries/query-keys.ts";

test("transcripts opened long ago go, with their copies; those still needed stay", () => {
  const queryClient = new QueryClient();
  const { addErrorMessage, applyElicitationCreate } = useMessageStore.getState();
  // Of the 23 only "c2" goes: "c0" is sending, "c1" waits for an answer, and the 20 others, "c3"
  // to "c22", were opened last.
  const ids = Array.from({ length: 23 }, (_, n) => `c${n}`);
  for (const id of ids) {
    conversationOpened(queryClient, id);
    addErrorMessage(id, "x");
    queryClient.setQueryData(acpQueryKeys.conversationMessages(id), []);
    if (id === "c0") useAcpRuntimeStore.getState().markSendStarted(id);
    if (id === "c1")
      applyElicitationCreate({ sessionId: id, requestId: "r", message: "?", requestedSchema: {} });
  }

  const held = Object.keys(useMessageStore.getState().messagesByConversation);
  expect(ids.filter((id) => !held.includes(id))).toEqual(["c2"]);
  // The query client's copy has to go together with the store's, or it would still take up memory.
  expect(queryClient.getQueryData(acpQueryKeys.conversationMessages("c2"))).toBeUndefined();
  expect(queryClient.getQueryData(acpQueryKeys.conversationMessages("c3"))).toEqual([]);
});

test("an answer that nobody saw is marked until its conversation opens, also after a reload", async () => {
  const { setActiveConversation, markUnread, markSendFailed, getRuntime } = useAcpRuntimeStore.getState();
  setActiveConversation("open");
  // The conversation is in view, so this call must leave no mark.
  markUnread("open");
  markUnread("away");
  markSendFailed("away", "No key");
  expect(useAcpRuntimeStore.getState().unreadByConversation).toEqual({ away: true });

  // Imitates a reload. The state is emptied first because the persisted store writes each change
  // to `localStorage`; the other way round, the empty state would overwrite the item set below.
  useAcpRuntimeStore.setState({ unreadByConversation: {}, runtimeByConversation: {} }, false);
  localStorage.setItem(
    "orvek:acp-unread",
    JSON.stringify({ state: { unreadByConversation: { away: true } }, version: 1 }),
  );
  await useAcpRuntimeStore.persist.rehydrate();
  expect(useAcpRuntimeStore.getState().unreadByConversation).toEqual({ away: true });

  markSendFailed("away", "No key");
  // Opening the conversation clears both the mark and the failure, which returns the runtime to
  // idle.
  setActiveConversation("away");
  expect(useAcpRuntimeStore.getState().unreadByConversation).toEqual({});
  expect(getRuntime("away")).toEqual({ status: "idle", isProcessing: false });
});

// An end is told only if the turn was seen running, a failure even when nothing was known before,
// and an unchanged status not at all.
test.each<[ConversationStatus | undefined, ConversationStatus, string | undefined]>([
  ["running", "idle", "conversation_done"],
  ["idle", "idle", undefined],
  [undefined, "idle", undefined],
  ["waiting_approval", "idle", undefined],
  [undefined, "failed", "conversation_failed"],
  ["running", "waiting_approval", "waiting_approval"],
  ["waiting_approval", "waiting_approval", undefined],
])("from %s to %s the user is told: %s", (previous, next, kind) => {
  expect(conversationNoticeKind(previous, next)).toBe(kind);
});

test("a list goes on until all of it is loaded", () => {
  const page = (length: number) => ({ items: Array.from({ length }), total: 12 });
  // The next offset is the number of items loaded so far: 5 of 12 gives 5, while 5 + 5 + 2 reaches
  // the total and ends the list.
  expect(nextOffset(page(5), [page(5)])).toBe(5);
  expect(nextOffset(page(2), [page(5), page(5), page(2)])).toBeUndefined();
});
