/*
 * Shows one conversation from its id: a line while the connection is being restored, the
 * transcript, and below it a request of the agent, a failure to connect, the waiting prompts and
 * the composer. ConversationPage loads the conversation and, with the agent's id found in it, that
 * agent's init. Talk then works out whether a turn is running and tells both the transcript and
 * the composer. Messages, drafts and the connection are read from stores by conversationId, while
 * the input's ref ties the panels to the composer.
 */
import { CircleAlert } from "lucide-react";
import { type ReactNode, type RefObject, useMemo, useRef } from "react";
import { useTranslation } from "react-i18next";
import { AcpHttpError, getErrorMessage } from "#service-client/client/service-errors.ts";
import { useAgentInit } from "#service-client/queries/agents.ts";
import {
  useConversation,
  useConversationMessages,
  useSessionInfo,
} from "#service-client/queries/conversations.ts";
import { isPiAgent } from "#transcript/agent-tools.ts";
import { Button } from "#ui/button.tsx";
import { Icon } from "#ui/icon.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { useDraftStore } from "../stores/draft-store.ts";
import { awaitsUser, useMessageStore } from "../stores/message-store.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";
import { ConversationComposer } from "./composer/conversation-composer.tsx";
import type { ConversationInputHandle } from "./composer/conversation-input.tsx";
import { PendingMessageDock } from "./composer/pending-message-dock.tsx";
import { PendingRequestPanel } from "./panels/pending-request-panel.tsx";
import { useProcessingState } from "./processing-state.ts";
import { ConversationTail } from "./transcript/conversation-tail.tsx";
import { MessageList } from "./transcript/message-list.tsx";
import { SubAgentsRunningLine } from "./transcript/sub-agents-running-line.tsx";
import { useConversationSync } from "./use-conversation-sync.ts";

interface ConversationPageProps {
  conversationId: string;
  placeholder?: string;
  /** For others who put something into the prompt. */
  inputRef?: RefObject<ConversationInputHandle | null>;
  onOpenPlugins?(): void;
  /** Shown when the service doesn't know the conversation. */
  notFound?: ReactNode;
  /** Leads to where models are added. */
  onConfigureModel?(): void;
}

/** One conversation: what was said and done, and the field to go on. Make it anew for each conversation. */
export function ConversationPage({
  conversationId,
  placeholder,
  inputRef,
  onOpenPlugins,
  notFound,
  onConfigureModel,
}: ConversationPageProps) {
  useConversationSync(conversationId);
  const { data: conversation, error } = useConversation(conversationId);
  // The agent's id is undefined until the conversation is there; the page is drawn meanwhile with
  // isAgentReady as the query has it.
  const agentInit = useAgentInit(conversation?.extra.backend);

  // Only a 404 with no conversation at hand gives way to notFound. Any other error, or a 404 while
  // data is still held, leaves the page standing. If the caller gave no notFound, nothing is
  // drawn.
  if (!conversation && error instanceof AcpHttpError && error.status === 404) return notFound;
  return (
    <section className="flex min-w-0 flex-1 flex-col">
      <ReconnectingLine conversationId={conversationId} />
      <Talk
        conversationId={conversationId}
        placeholder={placeholder}
        inputRef={inputRef}
        onConfigureModel={onConfigureModel}
        agentId={conversation?.extra.backend}
        onOpenPlugins={onOpenPlugins}
        folder={conversation?.extra.workspace}
        isAgentReady={agentInit.isSuccess}
        failure={
          agentInit.isError && (
            <ConnectFailure
              error={agentInit.error}
              retrying={agentInit.isFetching}
              onRetry={() => agentInit.refetch()}
              onConfigureModel={onConfigureModel}
            />
          )
        }
      />
    </section>
  );
}

function ReconnectingLine({ conversationId }: { conversationId: string }) {
  const { t } = useTranslation("agent");
  // Picks the entry of this conversation alone; a missing entry or any other state than
  // "reconnecting" draws nothing.
  const connection = useAcpRuntimeStore((state) => state.connectionByConversation[conversationId]);
  if (connection !== "reconnecting") return null;
  return (
    <p
      role="status"
      className="flex items-center justify-center gap-2 border-b bg-muted py-1.5 text-muted-foreground text-xs"
    >
      <Spinner size={12} />
      {t("chat.reconnecting")}
    </p>
  );
}

/**
 * What was said stays readable whatever the agent does. Nor does a prompt wait until it is known that the agent starts: the
 * service starts it for the prompt.
 */
function Talk({
  conversationId,
  inputRef,
  agentId,
  folder,
  isAgentReady,
  failure,
  placeholder,
  onOpenPlugins,
  onConfigureModel,
}: Omit<ConversationPageProps, "notFound"> & {
  agentId?: string;
  folder?: string;
  isAgentReady: boolean;
  /**
   * False unless the agent's init has failed. It is tested for truth, so even an element that
   * draws nothing would hide the composer. The composer is hidden and not unmounted: what it holds
   * is still there when a retry succeeds.
   */
  failure: ReactNode;
}) {
  // The first message that waits for the user, so several requests are shown one after the other
  // in the order of the messages. The selector gives back this message and not the list, which
  // keeps the pieces of an answer from redrawing the composer.
  const request = useMessageStore((state) => state.getMessages(conversationId).find(awaitsUser));
  const { isLoading } = useConversationMessages(conversationId);
  // The two go different ways: effectiveProcessing reaches the transcript and the composer,
  // serverSettled only the transcript, as stopped.
  const { serverSettled, effectiveProcessing } = useProcessingState(conversationId);
  // Made in any case, since a hook can't depend on a condition, but used only when the caller gave
  // no ref. The field below and the composer must share the same one, or focus() would reach
  // nothing.
  const ownInput = useRef<ConversationInputHandle>(null);
  const input = inputRef ?? ownInput;

  // Encloses the composer alone, so contains() answers false for the request panel and the dock
  // beside it.
  const inputFrame = useRef<HTMLDivElement>(null);
  // The wait for quiet in asking-panel.tsx has its field among the effect's dependencies: a new
  // object with each draw would start that second anew, and the focus might not come while an
  // answer streams in. The methods read refs and the store when called, so the kept object doesn't
  // go stale.
  const field = useMemo(
    () => ({
      focus: () => input.current?.focus(),
      // Reads the store without subscribing, so typing doesn't redraw Talk for this. A draft of
      // mere spaces counts as not empty.
      isEmpty: () => useDraftStore.getState().getDraft(conversationId).text === "",
      contains: (element: Element) => inputFrame.current?.contains(element) === true,
    }),
    [conversationId, input],
  );

  // A request takes the place of the failure's panel, yet the composer stays hidden as long as
  // there is a failure. The request's id is the key, so the next request gets a panel without the
  // state of the one before.
  return (
    <>
      <Transcript
        conversationId={conversationId}
        isLoading={isLoading}
        isProcessing={effectiveProcessing}
        stopped={serverSettled}
      />
      <div className="px-4 pb-4">
        <div className="mx-auto w-full max-w-[47rem]">
          {request && (
            <PendingRequestPanel
              key={request.id}
              conversationId={conversationId}
              request={request}
              field={field}
            />
          )}
          {!request && failure}
          {isPiAgent(agentId) && (
            <PendingMessageDock conversationId={conversationId} returnFocus={field.focus} />
          )}
          <div ref={inputFrame} hidden={Boolean(failure)}>
            <ConversationComposer
              ref={input}
              conversationId={conversationId}
              placeholder={placeholder}
              agentId={agentId}
              folder={folder}
              isAgentReady={isAgentReady}
              isLoading={isLoading}
              // Whoever asks is in the middle of a turn, also for a window that was opened later.
              isAnswering={effectiveProcessing || request !== undefined}
              onOpenPlugins={onOpenPlugins}
              onConfigureModel={onConfigureModel}
            />
          </div>
        </div>
      </div>
    </>
  );
}

/** Apart from the field, which must not be drawn anew with every piece of an answer. */
function Transcript({
  conversationId,
  isLoading,
  isProcessing,
  stopped,
}: {
  conversationId: string;
  /**
   * While this is true the list gets a spinner as its emptyState; a conversation that has loaded
   * without messages gets false there.
   */
  isLoading: boolean;
  isProcessing: boolean;
  stopped: boolean;
}) {
  // This subscription to the whole list is what redraws with each new piece.
  const messages = useMessageStore((state) => state.getMessages(conversationId));
  // The composer asks for them.
  const { data: session } = useSessionInfo(conversationId, false);
  // Keeps the same array from draw to draw while slashCommands is the same, though messages change
  // often. It is undefined until the session's info is there.
  const commands = useMemo(() => session?.slashCommands.map(({ name }) => name), [session?.slashCommands]);
  return (
    <MessageList
      messages={messages}
      commands={commands}
      isProcessing={isProcessing}
      stopped={stopped}
      emptyState={isLoading && <LoadingTranscript />}
      tail={
        <>
          <SubAgentsRunningLine conversationId={conversationId} isProcessing={isProcessing} />
          <ConversationTail conversationId={conversationId} />
        </>
      }
    />
  );
}

function LoadingTranscript() {
  const { t } = useTranslation("agent");
  return (
    <div className="grid h-full place-items-center">
      <Spinner size={20} label={t("common.loading")} />
    </div>
  );
}

function ConnectFailure({
  error,
  retrying,
  onRetry,
  onConfigureModel,
}: {
  /**
   * getErrorMessage may find no words in it; the small paragraph is then empty, and title and
   * description still say what failed.
   */
  error: unknown;
  /**
   * Comes from isFetching, so the button is busy during any fetch of the init, also one that
   * wasn't begun by a click here.
   */
  retrying: boolean;
  onRetry(): void;
  onConfigureModel?(): void;
}) {
  const { t } = useTranslation("agent");
  return (
    <section role="alert" className="flex items-start gap-2.5 rounded-3xl px-4 py-3.5 ring ring-border">
      <Icon of={CircleAlert} className="mt-0.5 text-destructive" />
      <div className="min-w-0 flex-1 [overflow-wrap:anywhere]">
        <h2 className="font-medium">{t("acp.connectFailedTitle")}</h2>
        <p className="text-muted-foreground">{t("acp.connectFailedDesc")}</p>
        <p className="mt-1 max-h-32 overflow-y-auto whitespace-pre-line text-muted-foreground text-xs">
          {getErrorMessage(error)}
        </p>
      </div>
      <div className="flex flex-wrap justify-end gap-2">
        {onConfigureModel && <Button onClick={onConfigureModel}>{t("acp.configureModel")}</Button>}
        <Button busy={retrying} onClick={onRetry}>
          {t("acp.retry")}
        </Button>
      </div>
    </section>
  );
}
