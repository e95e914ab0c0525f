/**
 * What a page shows of a conversation is written in this folder only; everybody else says here what has happened.
 *
 * The service tells a window of a conversation on two streams. The *turn stream* is the answer to a prompt that this
 * window has sent: every update, first-hand, folded into the transcript by the dispatcher. The *conversation stream* stays
 * open while the conversation is on screen and tells of every turn, whoever began it, so also of the window's own. What
 * the turn stream brings is left out there (`local-streams.ts`); of a turn that runs elsewhere the window shows only that
 * it runs, and fetches its transcript from the service. Queue and sub-agents come on the conversation stream alone.
 *
 * A prompt that is sent, a request that is answered and a turn that is stopped show at once. Each of these functions
 * returns, or has beside it, what takes that back when the service refuses.
 */
import type { QueryClient } from "@tanstack/react-query";
import type { Conversation, ConversationStatus } from "#service-api/conversations.ts";
import type {
  ConversationMessage,
  MessageAttachment,
  PermissionMessage,
  PermissionRequestPayload,
  UserMessage,
} from "#service-api/messages.ts";
import type { PendingRequest } from "#service-client/client/acp-api-client.ts";
import { acpQueryKeys } from "#service-client/queries/query-keys.ts";
import type { TurnResponse } from "#service-client/streams/turn-stream.ts";
import { normalizeSubAgentFleet } from "#transcript/sub-agent-fleet.ts";
import type { TurnFailure } from "#transcript/turn-end.ts";
import { useConversationStatusStore } from "../stores/conversation-status-store.ts";
import { clearLiveDataMarks, liveFleets, liveQueues } from "../stores/live-data-marks.ts";
import { awaitsUser, useMessageStore } from "../stores/message-store.ts";
import { usePendingQueueStore } from "../stores/pending-queue-store.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";
import { forgetLastStream } from "./local-streams.ts";

const messages = useMessageStore.getState;
const runtimes = useAcpRuntimeStore.getState;
const closedRequests = new Set<string>();

export function conversationOpened(queryClient: QueryClient, id: string): void {
  runtimes().setActiveConversation(id);
  const { runtimeByConversation } = runtimes();
  const running = Object.keys(runtimeByConversation).filter(
    (key) => runtimeByConversation[key]?.isProcessing,
  );
  for (const dropped of messages().touchConversation(id, running)) {
    // Its copy in the cache is as old as the first look at it.
    queryClient.removeQueries({ queryKey: acpQueryKeys.conversationMessages(dropped) });
  }
}

export function conversationLeft(): void {
  runtimes().setActiveConversation(undefined);
}

/** Nobody follows its stream any more, so its record counts again. */
export function conversationUnfollowed(id: string): void {
  clearLiveDataMarks(id);
}

export function conversationDeleted(id: string): void {
  runtimes().forgetConversation(id);
}

/** The record knows the queue and the sub-agents of the moment; a stream that has spoken knows better. */
export function recordFetched({ id, pendingQueue, subAgentFleet }: Conversation): void {
  if (!liveQueues.has(id)) usePendingQueueStore.getState().setItems(id, pendingQueue ?? []);
  if (!liveFleets.has(id)) runtimes().setSubAgentFleet(id, normalizeSubAgentFleet(subAgentFleet));
}

/** The first look at the transcript. One that is held already is newer than the cached copy of that look. */
export function transcriptOpened(id: string, fetched: ConversationMessage[]): void {
  if (fetched.length > 0 && messages().getMessages(id).length === 0) messages().setMessages(id, fetched);
}

/** The transcript as the service keeps it now, which may lack what exists only in this window. */
export function transcriptChanged(id: string, fetched: readonly ConversationMessage[]): void {
  messages().setMessages(id, withOwnEntries(fetched, messages().getMessages(id)));
}

export function promptSent(
  id: string,
  message: Pick<UserMessage, "id" | "content" | "createdAt" | "attachments">,
): void {
  messages().addOptimisticUserMessage(id, message);
  runtimes().markSendStarted(id);
}

export function promptFilesStored(id: string, messageId: string, attachments: MessageAttachment[]): void {
  messages().setUserMessageAttachments(id, messageId, attachments);
}

/** The user has stopped the turn before the agent got its prompt. */
export function promptHeldBack(id: string, messageId: string): void {
  messages().markUserMessageFailed(id, messageId);
  runtimes().applyPromptResponse(id, undefined);
}

/** The agent works on what another window has sent a moment earlier. */
export function promptOvertaken(id: string, messageId: string): void {
  messages().removeUserMessage(id, messageId);
  runtimes().applyPromptResponse(id, undefined);
  forgetLastStream(id);
}

export function promptAnswered(id: string, messageId: string, response: TurnResponse): void {
  noteTurnEnd(id, response.stopReason === "cancelled" ? "interrupted" : "idle");
  messages().markUserMessageSent(id, messageId);
  runtimes().applyPromptResponse(id, response);
}

/** A failure without a reason is one of the sending; any other belongs to the agent's answer. */
export function promptFailed(
  id: string,
  messageId: string,
  {
    text,
    turnFailure,
    isToldByService,
  }: { text: string; turnFailure?: TurnFailure; isToldByService: boolean },
): void {
  if (isToldByService) noteTurnEnd(id, "failed");
  messages().markUserMessageFailed(id, messageId);
  if (turnFailure) messages().markAssistantFailed(id, turnFailure);
  else messages().addErrorMessage(id, text);
  runtimes().markSendFailed(id, text);
}

/** Returns what puts things back when the agent can't be told to stop. */
export function turnCancelled(id: string): () => void {
  const before = runtimes().getRuntime(id);
  runtimes().markCancelling(id);
  return () => runtimes().markCancelFailed(id, before);
}

/** A waiting prompt is being told to the agent. Returns what says that it has heard it, or refused. */
export function steeringStarted(itemId: string): () => void {
  const { markSteering, clearSteering } = usePendingQueueStore.getState();
  markSteering(itemId);
  return () => clearSteering(itemId);
}

/** Returns what asks the user again when the answer doesn't arrive. */
export function requestAnswered(id: string, requestId: string): () => void {
  const entry = messages()
    .getMessages(id)
    .find((message) => awaitsUser(message) && message.requestId === requestId);
  messages().removePermission(id, requestId);
  messages().removeElicitation(id, requestId);
  return () => {
    if (entry?.type === "permission") messages().applyPermissionRequest(permissionPayload(entry));
    if (entry?.type === "elicitation") messages().applyElicitationCreate(entry.raw);
  };
}

/** Answered by whomever, or withdrawn. */
export function requestClosed(id: string, requestId: string): void {
  closedRequests.add(requestId);
  messages().removePermission(id, requestId);
  messages().removeElicitation(id, requestId);
}

/**
 * A request that was open before this window followed the conversation. The one on screen comes first, and one that was
 * answered while the service told of it is over.
 */
export function openRequestFound(id: string, request: PendingRequest): void {
  if (closedRequests.has(request.requestId) || messages().getMessages(id).some(awaitsUser)) return;
  if (request.kind === "permission") messages().applyPermissionRequest(request);
  else messages().applyElicitationCreate(request);
}

/**
 * The service reports the same on another stream, and so maybe later. Until then its last word is "running", and the page
 * would show the turn at work once more, as one of another window.
 */
function noteTurnEnd(id: string, status: ConversationStatus): void {
  const waiting = usePendingQueueStore.getState().itemsByConversation[id];
  const goesOn = status === "idle" && Boolean(waiting?.length);
  if (!goesOn) useConversationStatusStore.getState().setStatus(id, status);
}

function permissionPayload(entry: PermissionMessage): PermissionRequestPayload {
  const { raw, requestId, callId, title, toolKind, rawInput, locations, content } = entry;
  return {
    ...raw,
    requestId,
    toolCall: { toolCallId: callId, title, kind: toolKind, rawInput, locations, content },
  };
}

/** The service's transcript, and in it what exists only in this window. */
function withOwnEntries(
  fetched: readonly ConversationMessage[],
  current: readonly ConversationMessage[],
): ConversationMessage[] {
  const merged = [...fetched];
  for (const [index, message] of current.entries()) {
    // The line behind a lost prompt tells why it was lost.
    if (!isLostPrompt(message.type === "user" ? message : current[index - 1], fetched)) continue;
    const next = merged.findIndex(({ createdAt }) => createdAt > message.createdAt);
    merged.splice(next < 0 ? merged.length : next, 0, message);
  }
  return [...merged, ...current.filter(isUnderWay)];
}

/** Open requests, and a prompt whose files still upload: the service knows nothing of it yet. */
function isUnderWay(message: ConversationMessage): boolean {
  return awaitsUser(message) || (message.type === "user" && message.status === "sending");
}

/** One that the service has never heard, since it was away or has refused it. Here is the only copy of what was written. */
function isLostPrompt(
  message: ConversationMessage | undefined,
  fetched: readonly ConversationMessage[],
): boolean {
  if (message?.type !== "user" || message.status !== "error") return false;
  const { content, createdAt } = message;
  return !fetched.some(
    (other) => other.type === "user" && other.content === content && other.createdAt >= createdAt,
  );
}
