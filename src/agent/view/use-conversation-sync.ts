import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import { useAcpTransport } from "#service-client/client-context.ts";
import { useConversation, useConversationMessages } from "#service-client/queries/conversations.ts";
import { normalizeSubAgentFleet } from "#transcript/sub-agent-fleet.ts";
import { attachConversationEvents } from "../events/conversation-events.ts";
import {
  clearPendingRequest,
  isPendingRequestStillValid,
  loadPendingRequest,
  restorePendingRequest,
} from "../events/pending-request.ts";
import { useAcpEventDispatcher } from "../provider/dispatcher-context.ts";
import { clearLiveDataMarks, liveFleets, liveQueues } from "../stores/live-data-marks.ts";
import { awaitsUser, useMessageStore } from "../stores/message-store.ts";
import { usePendingQueueStore } from "../stores/pending-queue-store.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";

/** Fills the stores of a conversation that comes on screen, and keeps them current until it leaves. */
export function useConversationSync(conversationId: string): void {
  useEventChannel(conversationId);
  useRecordedState(conversationId);
  useTranscript(conversationId);
}

function useEventChannel(conversationId: string) {
  const api = useAcpTransport();
  const queryClient = useQueryClient();
  const dispatcher = useAcpEventDispatcher();
  useEffect(() => {
    const closing = new AbortController();
    attachConversationEvents(conversationId, { api, queryClient, dispatcher, signal: closing.signal });
    return () => {
      closing.abort();
      clearLiveDataMarks(conversationId);
    };
  }, [conversationId, api, queryClient, dispatcher]);
}

/** The record knows the queue and the sub-agents of the moment; a stream that has spoken knows better. */
function useRecordedState(conversationId: string) {
  const { data: conversation } = useConversation(conversationId);
  useEffect(() => {
    if (!conversation) return;
    if (!liveQueues.has(conversationId)) {
      usePendingQueueStore.getState().setItems(conversationId, conversation.pendingQueue ?? []);
    }
    if (!liveFleets.has(conversationId)) {
      const fleet = normalizeSubAgentFleet(conversation.subAgentFleet);
      useAcpRuntimeStore.getState().setSubAgentFleet(conversationId, fleet);
    }
  }, [conversationId, conversation]);
}

function useTranscript(conversationId: string) {
  const transport = useAcpTransport();
  const { data: fetched } = useConversationMessages(conversationId);
  const filled = useRef<string>(undefined);
  useEffect(() => {
    if (!fetched || filled.current === conversationId) return;
    filled.current = conversationId;
    const { getMessages, setMessages } = useMessageStore.getState();
    if (getMessages(conversationId).length === 0 && fetched.length > 0) setMessages(conversationId, fetched);
    void restorePendingRequest(transport, conversationId).then(() => restoreSavedRequest(conversationId));
  }, [conversationId, fetched, transport]);
}

/** For a service that couldn't tell: what this window has kept, if the conversation still stands there. */
function restoreSavedRequest(conversationId: string) {
  const { getMessages, applyPermissionRequest, applyElicitationCreate } = useMessageStore.getState();
  const messages = getMessages(conversationId);
  const record = loadPendingRequest(localStorage, conversationId);
  if (!record || messages.some(awaitsUser)) return;
  if (!isPendingRequestStillValid(record, messages)) clearPendingRequest(localStorage, conversationId);
  else if (record.kind === "permission") applyPermissionRequest(record.payload);
  else applyElicitationCreate(record.payload);
}
