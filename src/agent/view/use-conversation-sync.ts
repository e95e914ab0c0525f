/*
 * Connects a conversation to its stores through three independent effects: one follows live
 * events, one records the fetched conversation, and one fills the transcript and then restores
 * requests.
 */
import { useEffect, useRef } from "react";
import { useAcpTransport } from "#service-client/client-context.ts";
import { useConversation, useConversationMessages } from "#service-client/queries/conversations.ts";
import { attachConversationEvents } from "../events/conversation-events.ts";
import { conversationUnfollowed, recordFetched, transcriptOpened } from "../events/conversation-state.ts";
import { restorePendingRequest, restoreSavedRequest } from "../events/pending-request.ts";
import { useAcpEventDispatcher } from "../provider/dispatcher-context.ts";

/** Fills the stores of a conversation that comes on screen, and keeps them current until it leaves. */
export function useConversationSync(conversationId: string): void {
  // On mount, effects run in the order of these calls, so the event channel is attached before
  // fetched data is written.
  useEventChannel(conversationId);
  useRecordedState(conversationId);
  useTranscript(conversationId);
}

function useEventChannel(conversationId: string) {
  const api = useAcpTransport();
  const dispatcher = useAcpEventDispatcher();
  useEffect(() => {
    const closing = new AbortController();
    attachConversationEvents(conversationId, { api, dispatcher, signal: closing.signal });
    // The cleanup holds the old id: going from conversation A to B aborts and unfollows A before B
    // is attached.
    return () => {
      closing.abort();
      conversationUnfollowed(conversationId);
    };
  }, [conversationId, api, dispatcher]);
}

function useRecordedState(conversationId: string) {
  const { data: conversation } = useConversation(conversationId);
  useEffect(() => {
    if (conversation) recordFetched(conversation);
  }, [conversation]);
}

function useTranscript(conversationId: string) {
  const transport = useAcpTransport();
  const { data: fetched } = useConversationMessages(conversationId);
  const filled = useRef<string>(undefined);
  useEffect(() => {
    // Fills once per opened conversation, so a later refetch doesn't write over the transcript.
    // Just the latest id is kept: going from A to B and back to A fills A again.
    if (!fetched || filled.current === conversationId) return;
    filled.current = conversationId;
    transcriptOpened(conversationId, fetched);
    // The saved request is restored after the pending one has resolved, not alongside it.
    void restorePendingRequest(transport, conversationId).then(() =>
      restoreSavedRequest(localStorage, conversationId),
    );
  }, [conversationId, fetched, transport]);
}
