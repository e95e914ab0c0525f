import { useMutation } from "@tanstack/react-query";
import type { PermissionMessage, PermissionRequestPayload } from "#service-api/messages.ts";
import { type AcpTransport, useAcpTransport } from "#service-client/client-context.ts";
import { windowStorage } from "../events/event-dispatcher.ts";
import { clearPendingRequest, restorePendingRequest } from "../events/pending-request.ts";
import { useMessageStore } from "../stores/message-store.ts";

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
  const { getMessages, removePermission, applyPermissionRequest } = useMessageStore.getState();
  const entry = getMessages(conversationId).find(
    (message) => message.type === "permission" && message.requestId === requestId,
  );
  removePermission(conversationId, requestId);
  return sendAnswer(
    transport,
    conversationId,
    () => transport.respondPermission(conversationId, requestId, optionId),
    () => {
      if (entry?.type === "permission") applyPermissionRequest(permissionPayload(entry));
    },
  );
}

export function answerElicitation(
  transport: AnswerTransport,
  conversationId: string,
  { requestId, action, content }: ElicitationAnswer,
): Promise<void> {
  const { getMessages, removeElicitation, applyElicitationCreate } = useMessageStore.getState();
  const entry = getMessages(conversationId).find(
    (message) => message.type === "elicitation" && message.requestId === requestId,
  );
  removeElicitation(conversationId, requestId);
  return sendAnswer(
    transport,
    conversationId,
    () => transport.respondElicitation(conversationId, requestId, action, content),
    () => {
      if (entry?.type === "elicitation") applyElicitationCreate(entry.raw);
    },
  );
}

type AnswerTransport = Pick<AcpTransport, "respondPermission" | "respondElicitation" | "getPendingRequest">;

/** The panel has closed with the click. It comes back when the answer fails, and the next one opens when it arrives. */
async function sendAnswer(
  transport: AnswerTransport,
  conversationId: string,
  send: () => Promise<void>,
  putBack: () => void,
): Promise<void> {
  try {
    await send();
  } catch (error) {
    putBack();
    throw error;
  }
  const storage = windowStorage();
  if (storage) clearPendingRequest(storage, conversationId);
  await restorePendingRequest(transport, conversationId);
}

function permissionPayload(entry: PermissionMessage): PermissionRequestPayload {
  const { raw, requestId, callId, title, toolKind, rawInput, locations, content } = entry;
  return {
    ...raw,
    requestId,
    toolCall: { toolCallId: callId, title, kind: toolKind, rawInput, locations, content },
  };
}
