import { type QueryClient, useMutation, useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import type { MessageAttachment } from "#service-api/messages.ts";
import type { AcpApiClient } from "#service-client/client/acp-api-client.ts";
import { failureText } from "#service-client/client/failure-text.ts";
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
import { readTurnFailure, type TurnFailure } from "#transcript/turn-end.ts";
import {
  promptAnswered,
  promptFailed,
  promptFilesStored,
  promptHeldBack,
  promptOvertaken,
  promptSent,
} from "../events/conversation-state.ts";
import type { AcpEventDispatcher } from "../events/event-dispatcher.ts";
import { useAcpEventDispatcher } from "../provider/dispatcher-context.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";
import type { OptionChange } from "./conversation-changes.ts";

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
  /** Without one of its files, the prompt isn't sent. */
  onUploadFailed?(): void;
  /** Another window was faster, and the agent works for that one. Nothing shows of the prompt any more. */
  onAgentBusy?(error: TurnStreamError): void;
  /** Options of the agent to set before it reads the prompt. */
  applyConfigs?: OptionChange[];
  /** The prompt is sent all the same, unless it was the permission mode. */
  onOptionRefused?(error: unknown): void;
}

/**
 * Sends a prompt and follows the turn to its end. It never fails: what goes wrong shows in the transcript, and then it
 * answers undefined.
 */
export async function sendConversationMessage(
  context: SendContext,
  conversationId: string,
  {
    prompt,
    files = [],
    pendingUploads = [],
    onUploadFailed,
    onAgentBusy,
    applyConfigs = [],
    onOptionRefused,
  }: SendInput,
): Promise<TurnResponse | undefined> {
  const { transport, dispatcher, queryClient } = context;
  const messageId = crypto.randomUUID?.() ?? `client-${Date.now()}`;
  const attachments = [...files.map(toAttachment), ...pendingUploads.map(({ name }) => ({ path: "", name }))];

  promptSent(conversationId, {
    id: messageId,
    content: joinPromptText(prompt),
    createdAt: Date.now(),
    ...(attachments.length > 0 && { attachments }),
  });
  try {
    await applyConfigOptions(context, conversationId, applyConfigs, onOptionRefused);
    const stored = [...files];
    for (const file of pendingUploads) {
      const { absPath } = await transport.uploadFile(conversationId, file).catch((error) => {
        onUploadFailed?.();
        throw error;
      });
      stored.push(absPath);
    }
    if (pendingUploads.length > 0) {
      promptFilesStored(conversationId, messageId, stored.map(toAttachment));
    }
    if (useAcpRuntimeStore.getState().getRuntime(conversationId).status === "cancelling") {
      promptHeldBack(conversationId, messageId);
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
    } finally {
      // From here to the message's new status nothing may wait: a transcript that arrives in between would show the
      // message twice.
      release();
    }
    promptAnswered(conversationId, messageId, response);
    void queryClient.invalidateQueries({ queryKey: acpQueryKeys.conversation(conversationId) });
    return response;
  } catch (error) {
    if (onAgentBusy && error instanceof TurnStreamError && error.code === "agent_busy") {
      promptOvertaken(conversationId, messageId);
      onAgentBusy(error);
      return undefined;
    }
    promptFailed(conversationId, messageId, {
      text: describeSendError(error),
      turnFailure: turnFailure(error),
      isToldByService: error instanceof TurnStreamError,
    });
    return undefined;
  }
}

/** What belongs to the agent's answer; undefined when the agent has never got the prompt. */
function turnFailure(error: unknown): TurnFailure | undefined {
  // Just as the service will tell it when it is back.
  if (error instanceof ConnectionLostError) return { stopReason: "disconnect" };
  const { code, values, ...told } = Object(error);
  const failure = readTurnFailure({
    ...told,
    error: describeSendError(error),
    errorCode: code,
    errorValues: values,
  });
  return failure.stopReason ? failure : undefined;
}

/** A refused permission mode ends the send: the agent would run with other rights than the user has just chosen. */
async function applyConfigOptions(
  { transport, queryClient }: SendContext,
  conversationId: string,
  changes: OptionChange[],
  onRefused: SendInput["onOptionRefused"],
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
        onRefused?.(error);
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
  return text.includes("ACP request timed out") ? failureText({ error: text, code: "model_silent" }) : text;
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
