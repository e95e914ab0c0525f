/*
 * Joins the input field to a conversation: it uploads the draft's files, takes the draft out of
 * the store, and then sends the prompt or puts it in the queue. The conversation id is also the
 * draft id, so the field, the uploads and the store all mean the same draft. A taken draft travels
 * along with its prompt, so that it can be given back when the agent turns out to be busy or the
 * queue doesn't accept it. Prompts from plug-in widgets come in through a window event and bypass
 * the draft unless the agent is answering.
 */
import { type RefObject, useEffect, useEffectEvent } from "react";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { modelValue } from "#service-client/model-picker.ts";
import { useAgentWarmUp } from "#service-client/queries/agents.ts";
import { useSessionInfo } from "#service-client/queries/conversations.ts";
import { useEffectiveModels } from "#service-client/queries/models.ts";
import { isPiAgent } from "#transcript/agent-tools.ts";
import { toast } from "#ui/toast.tsx";
import { useCancelTurn } from "../../queries/cancel-turn.ts";
import { useIsSettingOption } from "../../queries/conversation-changes.ts";
import { useSendMessage } from "../../queries/send-message.ts";
import { type Draft, useDraftStore } from "../../stores/draft-store.ts";
import { useAcpRuntimeStore } from "../../stores/runtime-store.ts";
import { useFolderTrust } from "../projects/use-folder-trust.ts";
import { readAgentOptions } from "./agent-options.ts";
import { useComposerAttachments } from "./attachments.tsx";
import { ComposerFooterSlots } from "./composer-footer-slots.tsx";
import { ContextUsageIndicator } from "./context-usage-indicator.tsx";
import { ConversationInput, type ConversationInputHandle } from "./conversation-input.tsx";
import { ConversationOptionMenus } from "./conversation-option-menus.tsx";
import { usePendingQueue } from "./use-pending-queue.ts";
import { useTellStaleModel } from "./use-tell-stale-model.ts";

interface ConversationComposerProps {
  ref: RefObject<ConversationInputHandle | null>;
  conversationId: string;
  placeholder?: string;
  agentId?: string;
  folder?: string;
  isAgentReady: boolean;
  /** The transcript isn't there yet. */
  isLoading: boolean;
  /** The agent works, or waits for an answer. */
  isAnswering: boolean;
  onOpenPlugins?(): void;
  onConfigureModel?(): void;
}

/** Where a conversation goes on: sends what is written, or lines it up while the agent answers. */
export function ConversationComposer({
  ref,
  conversationId,
  placeholder,
  agentId,
  folder,
  isAgentReady,
  isLoading,
  isAnswering,
  onOpenPlugins,
  onConfigureModel,
}: ConversationComposerProps) {
  // Until the session is loaded there are no options and no slash commands.
  const { data: session } = useSessionInfo(conversationId, isAgentReady);
  const isCancelling = useAcpRuntimeStore(
    (state) => state.getRuntime(conversationId).status === "cancelling",
  );
  const isSettingOption = useIsSettingOption(conversationId);
  const warmUpAgent = useAgentWarmUp(conversationId);
  const { mutate: sendMessage } = useSendMessage(conversationId);
  const { mutate: cancelTurn } = useCancelTurn(conversationId);
  const { enqueue } = usePendingQueue(conversationId);
  const { upload } = useComposerAttachments(conversationId);
  const sendInto = useFolderTrust(folder);
  const { staleModels } = useEffectiveModels().state;
  const { model } = readAgentOptions(session?.configOptions ?? []);
  // While this is set, submitting tells about the model instead of sending, and the draft stays
  // where it is.
  const staleModel = staleModels.find((one) => modelValue(one) === model?.currentValue);
  const tellStaleModel = useTellStaleModel();
  // Without any slot the input gets false and draws no strip under the card.
  const hasPluginTools = pluginUiRegistry.list("composerSlot").length > 0;

  // For other agents onQueueSend is left out, so a prompt submitted during a turn stays in the
  // field.
  const takesQueue = isPiAgent(agentId);

  // Callers that took no draft, such as widgets and the compact button, pass only the text. The
  // default then makes a draft of it, so that there is something to give back.
  function send(text: string, files: string[] = [], draft: Draft = { text, files: [] }) {
    sendMessage({
      prompt: [{ type: "text", text }],
      files,
      onAgentBusy(error) {
        // The agent may have become busy after the field decided to send. Where there is a queue
        // the prompt moves there; otherwise the draft returns and the reason is shown.
        if (takesQueue) return void lineUp(text, files, draft);
        useDraftStore.getState().giveBack(conversationId, draft);
        toast.info(getErrorMessage(error));
      },
    });
  }

  async function lineUp(text: string, files: string[], draft: Draft) {
    // A falsy answer means that the prompt wasn't queued, and since its draft has already left the
    // store, it has to be put back.
    if (!(await enqueue({ text, files }))) useDraftStore.getState().giveBack(conversationId, draft);
  }

  /** The prompt leaves its field when the service has all of its files. */
  async function takePrompt() {
    // The upload comes before the taking: if a file fails, the draft is still in the store with
    // its text and files, and submitting again tries the rest.
    const files = await upload(conversationId);
    // An empty list is truthy, so a prompt without files passes. Only the undefined of a failed
    // upload stops here.
    return files && { files, draft: useDraftStore.getState().takeDraft(conversationId) };
  }

  async function sendPrompt(text: string) {
    const prompt = await takePrompt();
    if (prompt) send(text, prompt.files, prompt.draft);
  }

  async function queuePrompt(text: string) {
    const prompt = await takePrompt();
    if (prompt) await lineUp(text, prompt.files, prompt.draft);
  }

  useWidgetPrompts((text) => {
    // Sent on its own, so what is half written in the field stays there. During a turn the text
    // goes into the draft instead, and the person decides when to submit it.
    if (!isAnswering) return sendInto(() => send(text));
    useDraftStore.getState().giveBack(conversationId, { text, files: [] });
    ref.current?.focus();
  });

  return (
    <ConversationInput
      ref={ref}
      autoFocus
      draftId={conversationId}
      onBegin={warmUpAgent}
      slashCommands={session?.slashCommands}
      onOpenPlugins={onOpenPlugins}
      footerTools={hasPluginTools && <ComposerFooterSlots conversationId={conversationId} />}
      placeholder={placeholder}
      canSend={!isLoading && !isSettingOption}
      rightTools={
        <>
          <ConversationOptionMenus
            conversationId={conversationId}
            isAgentReady={isAgentReady}
            onConfigureModel={onConfigureModel}
          />
          <ContextUsageIndicator
            conversationId={conversationId}
            isAgentReady={isAgentReady}
            isBusy={isAnswering}
            onSend={(text) => send(text)}
          />
        </>
      }
      isStreaming={isAnswering}
      isCancelling={isCancelling}
      onSend={(text) => (staleModel ? tellStaleModel(staleModel) : sendInto(() => void sendPrompt(text)))}
      onQueueSend={takesQueue ? queuePrompt : undefined}
      onCancel={cancelTurn}
    />
  );
}

/** What a plug-in draws in the transcript may have buttons that say something to the agent. */
function useWidgetPrompts(onPrompt: (text: string) => void): void {
  // An effect event sees the props of the latest render. A plain closure in the effect below,
  // which runs once, would keep the first onPrompt and with it an outdated isAnswering.
  const hear = useEffectEvent((event: Event) => {
    // False for an event that isn't a CustomEvent and undefined when it has no detail; the next
    // check drops both, and empty text as well.
    const prompt: unknown = event instanceof CustomEvent && event.detail?.prompt;
    if (typeof prompt === "string" && prompt) onPrompt(prompt);
  });
  useEffect(() => {
    // Removing needs the very function that was added, so it is kept in a constant.
    const listener = (event: Event) => hear(event);
    addEventListener("orvek-widget-send-prompt", listener);
    return () => removeEventListener("orvek-widget-send-prompt", listener);
  }, []);
}
