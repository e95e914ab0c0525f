import { type QueryClient, useMutation, useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import type { ConversationStatus } from "#service-api/conversations.ts";
import type { MessageAttachment } from "#service-api/messages.ts";
import type { AcpApiClient } from "#service-client/client/acp-api-client.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { useAcpApiClient, useAcpTransport } from "#service-client/client-context.ts";
import { cacheConfigOptions, isModeOptionId } from "#service-client/queries/config-options.ts";
import { acpQueryKeys } from "#service-client/queries/query-keys.ts";
import {
  ConnectionLostError,
  joinPromptText,
  type PromptBlock,
  type TurnResponse,
  TurnStreamError,
} from "#service-client/streams/turn-stream.ts";
import { nonEmptyString } from "#transcript/values.ts";
import type { AcpEventDispatcher } from "../events/event-dispatcher.ts";
import { useAcpEventDispatcher } from "../provider/dispatcher-context.ts";
import { useConversationStatusStore } from "../stores/conversation-status-store.ts";
import { useMessageStore } from "../stores/message-store.ts";
import { usePendingQueueStore } from "../stores/pending-queue-store.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";

export interface SendContext {
  transport: Pick<AcpApiClient, "streamMessage" | "uploadFile" | "setConfigOption">;
  dispatcher: AcpEventDispatcher;
  queryClient: QueryClient;
}

export interface SendInput {
  prompt: PromptBlock[];
  /** Absolute paths of files that the service has stored. */
  files?: string[];
  pendingUploads?: File[];
  /** Options of the agent to set before it reads the prompt. */
  applyConfigs?: { configId: string; value: string }[];
}

const MODEL_TIMEOUT_TEXT =
  "模型连接超时：Agent 已启动，但模型服务长时间没有返回内容。请检查当前模型网关或切换可用模型后重试。";

/**
 * Sends a prompt and follows the turn to its end. It never fails: what goes wrong shows in the transcript, and then it
 * answers undefined.
 */
export async function sendConversationMessage(
  context: SendContext,
  conversationId: string,
  { prompt, files = [], pendingUploads = [], applyConfigs = [] }: SendInput,
): Promise<TurnResponse | undefined> {
  const { transport, dispatcher, queryClient } = context;
  const messages = useMessageStore.getState();
  const runtimes = useAcpRuntimeStore.getState();
  const messageId = crypto.randomUUID?.() ?? `client-${Date.now()}`;
  const attachments = [...files.map(toAttachment), ...pendingUploads.map(({ name }) => ({ path: "", name }))];

  messages.addOptimisticUserMessage(conversationId, {
    id: messageId,
    content: joinPromptText(prompt),
    createdAt: Date.now(),
    ...(attachments.length > 0 && { attachments }),
  });
  runtimes.markSendStarted(conversationId);
  try {
    await applyConfigOptions(context, conversationId, applyConfigs);
    const stored = [...files];
    for (const file of pendingUploads) {
      stored.push((await transport.uploadFile(conversationId, file)).absPath);
    }
    if (pendingUploads.length > 0) {
      messages.setUserMessageAttachments(conversationId, messageId, stored.map(toAttachment));
    }
    if (runtimes.getRuntime(conversationId).status === "cancelling") {
      messages.markUserMessageFailed(conversationId, messageId);
      runtimes.applyPromptResponse(conversationId, undefined);
      return undefined;
    }
    const release = dispatcher.acquireLocalStream(conversationId);
    let response: TurnResponse;
    try {
      response = await transport.streamMessage(
        conversationId,
        { prompt, ...(stored.length > 0 && { files: stored }) },
        { onEvent: (event) => dispatcher.dispatch(conversationId, event) },
      );
      noteTurnEnd(conversationId, response.stopReason === "cancelled" ? "interrupted" : "idle");
    } catch (error) {
      if (error instanceof TurnStreamError) noteTurnEnd(conversationId, "failed");
      throw error;
    } finally {
      // From here to the message's new status nothing may wait: a transcript that arrives in between would show the
      // message twice.
      release();
    }
    messages.markUserMessageSent(conversationId, messageId);
    runtimes.applyPromptResponse(conversationId, response);
    void queryClient.invalidateQueries({ queryKey: acpQueryKeys.conversation(conversationId) });
    return response;
  } catch (error) {
    const text = describeSendError(error);
    const { stopReason, errorKind } = error as { stopReason?: unknown; errorKind?: unknown };
    messages.markUserMessageFailed(conversationId, messageId);
    if (error instanceof ConnectionLostError) {
      // Just as the service will tell it when it is back.
      messages.markAssistantFailed(conversationId, { stopReason: "disconnect" });
    } else if (nonEmptyString(stopReason)) {
      messages.markAssistantFailed(conversationId, {
        stopReason: nonEmptyString(stopReason),
        errorKind: nonEmptyString(errorKind),
        error: text,
      });
    } else {
      messages.addErrorMessage(conversationId, text);
    }
    runtimes.markSendFailed(conversationId, text);
    return undefined;
  }
}

/**
 * The service reports the same on another stream, and so maybe later. Until then its last word is "running", and the page
 * would show the turn at work once more, as one of another window.
 */
function noteTurnEnd(conversationId: string, status: ConversationStatus): void {
  const waiting = usePendingQueueStore.getState().itemsByConversation[conversationId];
  const goesOn = status === "idle" && Boolean(waiting?.length);
  if (!goesOn) useConversationStatusStore.getState().setStatus(conversationId, status);
}

/** A refused permission mode ends the send: the agent would run with other rights than the user has just chosen. */
async function applyConfigOptions(
  { transport, queryClient }: SendContext,
  conversationId: string,
  changes: { configId: string; value: string }[],
): Promise<void> {
  let hasChanged = false;
  try {
    for (const { configId, value } of changes) {
      try {
        const { configOptions } = await transport.setConfigOption(conversationId, configId, value);
        cacheConfigOptions(queryClient, conversationId, configOptions);
        hasChanged = true;
      } catch (error) {
        if (isModeOptionId(queryClient, configId)) throw error;
        console.warn(`The agent's option ${configId} could not be set.`, error);
      }
    }
  } finally {
    if (hasChanged) {
      void queryClient.invalidateQueries({ queryKey: acpQueryKeys.sessionInfo(conversationId) });
    }
  }
}

function toAttachment(path: string): MessageAttachment {
  return { path, name: path.split(/[/\\]/).at(-1) ?? path };
}

export function describeSendError(error: unknown): string {
  const text = getErrorMessage(error) ?? String(error);
  return text.includes("ACP request timed out") ? MODEL_TIMEOUT_TEXT : text;
}

export function useSendContext(): SendContext {
  const { setConfigOption } = useAcpApiClient();
  const { streamMessage, uploadFile } = useAcpTransport();
  const dispatcher = useAcpEventDispatcher();
  const queryClient = useQueryClient();
  return useMemo(
    () => ({ transport: { streamMessage, uploadFile, setConfigOption }, dispatcher, queryClient }),
    [streamMessage, uploadFile, setConfigOption, dispatcher, queryClient],
  );
}

export function useSendMessage(conversationId: string) {
  const context = useSendContext();
  return useMutation({
    mutationFn: (input: SendInput) => sendConversationMessage(context, conversationId, input),
  });
}
