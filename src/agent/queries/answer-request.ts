/*
 * Sends the user's answer to a permission request or to an agent's question. Both kinds go through
 * `sendAnswer`, which first marks the request as answered in the window, then sends, and
 * afterwards either brings the request back or looks for the next open one. The hooks only bind
 * the transport and the conversation to these plain functions.
 */
import { useMutation } from "@tanstack/react-query";
import { type AcpTransport, useAcpTransport } from "#service-client/client-context.ts";
import { requestAnswered } from "../events/conversation-state.ts";
import { windowStorage } from "../events/event-dispatcher.ts";
import { clearPendingRequest, restorePendingRequest } from "../events/pending-request.ts";

export interface PermissionAnswer {
  requestId: string;
  optionId: string;
}

export interface ElicitationAnswer {
  requestId: string;
  action: "accept" | "cancel";
  content?: Record<string, unknown>;
}

export function useRespondPermission(conversationId: string) {
  const transport = useAcpTransport();
  return useMutation({
    mutationFn: (answer: PermissionAnswer) => answerPermission(transport, conversationId, answer),
  });
}

export function useRespondElicitation(conversationId: string) {
  const transport = useAcpTransport();
  return useMutation({
    mutationFn: (answer: ElicitationAnswer) => answerElicitation(transport, conversationId, answer),
  });
}

export function answerPermission(
  transport: AnswerTransport,
  conversationId: string,
  { requestId, optionId }: PermissionAnswer,
): Promise<void> {
  return sendAnswer(transport, conversationId, requestId, () =>
    transport.respondPermission(conversationId, requestId, optionId),
  );
}

export function answerElicitation(
  transport: AnswerTransport,
  conversationId: string,
  { requestId, action, content }: ElicitationAnswer,
): Promise<void> {
  return sendAnswer(transport, conversationId, requestId, () =>
    transport.respondElicitation(conversationId, requestId, action, content),
  );
}

type AnswerTransport = Pick<AcpTransport, "respondPermission" | "respondElicitation" | "getPendingRequest">;

/** The panel has closed with the click. It comes back when the answer fails, and the next one opens when it arrives. */
async function sendAnswer(
  transport: AnswerTransport,
  conversationId: string,
  requestId: string,
  send: () => Promise<void>,
): Promise<void> {
  // Done before sending, and the returned function undoes it if the service refuses the answer.
  const askAgain = requestAnswered(conversationId, requestId);
  try {
    await send();
  } catch (error) {
    askAgain();
    // Rethrown so that the mutation ends in its error state too.
    throw error;
  }
  const storage = windowStorage();
  // Only one record is kept per conversation, so the answered one goes before the next request is
  // looked up.
  if (storage) clearPendingRequest(storage, conversationId);
  // A failed look-up is swallowed in there, so it can't make an answer that has arrived look
  // failed.
  await restorePendingRequest(transport, conversationId);
}
