import type {
  ConversationMessage,
  ElicitationCreatePayload,
  PermissionRequestPayload,
} from "#service-api/messages.ts";
import type { AcpApiClient } from "#service-client/client/acp-api-client.ts";
import { isMessageSettled, isToolCallMessage } from "#transcript/message-readers.ts";
import { isPlainObject } from "#transcript/values.ts";
import { awaitsUser, useMessageStore } from "../stores/message-store.ts";
import { openRequestFound } from "./conversation-state.ts";

/** An unanswered request, kept so that it survives a reload of the window. */
export type PendingRequestRecord = { savedAt: number } & (
  | { kind: "permission"; payload: PermissionRequestPayload; callId: string }
  | {
      kind: "elicitation";
      payload: ElicitationCreatePayload;
      /** The transcript's last entry when the question came; empty when there was none. */
      anchorMessageId: string;
    }
);

export type RequestStorage = Pick<Storage, "getItem" | "setItem" | "removeItem">;

const storageKey = (conversationId: string) => `acp:pending:${conversationId}`;

/** The request also lives in the service; what is saved here only helps when that can't be asked. */
export function savePendingRequest(
  storage: RequestStorage,
  conversationId: string,
  record: PendingRequestRecord,
): void {
  try {
    storage.setItem(storageKey(conversationId), JSON.stringify(record));
  } catch (error) {
    console.warn("An open request could not be saved.", error);
  }
}

export function clearPendingRequest(storage: RequestStorage, conversationId: string): void {
  try {
    storage.removeItem(storageKey(conversationId));
  } catch (error) {
    console.warn("A saved request could not be removed.", error);
  }
}

export function loadPendingRequest(
  storage: RequestStorage,
  conversationId: string,
): PendingRequestRecord | undefined {
  try {
    const record: unknown = JSON.parse(storage.getItem(storageKey(conversationId)) ?? "null");
    if (!isPlainObject(record) || !isPlainObject(record.payload)) return undefined;
    const proof = { permission: record.callId, elicitation: record.anchorMessageId }[String(record.kind)];
    return typeof proof === "string" ? (record as unknown as PendingRequestRecord) : undefined;
  } catch {
    return undefined;
  }
}

/** Whether the conversation still stands where the agent asked. */
export function isPendingRequestStillValid(
  record: PendingRequestRecord,
  messages: readonly ConversationMessage[],
): boolean {
  if (record.kind === "elicitation") return messages.at(-1)?.id === record.anchorMessageId;
  const call = messages.find((message) => isToolCallMessage(message) && message.toolCallId === record.callId);
  return call !== undefined && !isMessageSettled(call);
}

/** Shows the conversation's oldest open request, unless one is shown already. */
export async function restorePendingRequest(
  transport: Pick<AcpApiClient, "getPendingRequest">,
  conversationId: string,
): Promise<void> {
  const request = await transport.getPendingRequest(conversationId).catch(() => undefined);
  if (request) openRequestFound(conversationId, request);
}

/** For a service that couldn't tell: what this window has kept, if the conversation still stands there. */
export function restoreSavedRequest(storage: RequestStorage, conversationId: string): void {
  const messages = useMessageStore.getState().getMessages(conversationId);
  const record = loadPendingRequest(storage, conversationId);
  if (!record || messages.some(awaitsUser)) return;
  if (!isPendingRequestStillValid(record, messages)) clearPendingRequest(storage, conversationId);
  else if (record.kind === "permission")
    openRequestFound(conversationId, { kind: "permission", ...record.payload });
  else openRequestFound(conversationId, { kind: "elicitation", ...record.payload });
}
