import type { AcpEvent, ConversationFrames } from "#service-api/events.ts";
import type { ConversationMessage } from "#service-api/messages.ts";
import type { AcpApiClient } from "#service-client/client/acp-api-client.ts";
import { useMessageStore } from "../stores/message-store.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";
import { transcriptChanged } from "./conversation-state.ts";
import type { AcpEventDispatcher } from "./event-dispatcher.ts";
import { localStreamsOf } from "./local-streams.ts";

/** However fast a turn runs elsewhere, its transcript is fetched once in this time. */
const REFETCH_DELAY_MS = 1_000;

/** How long the last events of an own turn may still be on their way here. */
const OWN_TURN_TAIL_MS = 1_000;

const TURN_ENDS: readonly string[] = ["session/prompt/complete", "error"];

/** Keeps a conversation on screen up to date, whoever runs its turns. */
export function attachConversationEvents(
  conversationId: string,
  {
    api,
    dispatcher,
    signal,
  }: {
    api: Pick<AcpApiClient, "getMessages" | "subscribeConversationEvents">;
    dispatcher: AcpEventDispatcher;
    signal: AbortSignal;
  },
): void {
  const { handle, dispose } = createConversationEventsHandler(conversationId, {
    dispatcher,
    // Past the cache, which would hand out an answer that is on its way already and lacks the latest words.
    getMessages: api.getMessages,
  });
  signal.addEventListener("abort", dispose, { once: true });
  api.subscribeConversationEvents(conversationId, {
    onEvent: handle,
    signal,
    onStatus: (status) => dispatcher.setConnectionStatus(conversationId, status),
  });
}

export function createConversationEventsHandler(
  conversationId: string,
  {
    getMessages,
    dispatcher,
  }: {
    getMessages: (conversationId: string) => Promise<ConversationMessage[]>;
    dispatcher: AcpEventDispatcher;
  },
): { handle(event: AcpEvent): void; dispose(): void } {
  let isDisposed = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastOwnTurnToEnd = 0;
  let refetches = 0;

  /** While the window streams a turn itself, its transcript is ahead of the service's; what was missed waits for the end. */
  async function refetch() {
    const refetchNumber = ++refetches;
    const mustWait = () => dispatcher.hasLocalStream(conversationId);
    const fetched = mustWait() ? undefined : await getMessages(conversationId).catch(() => undefined);
    const isOvertaken = refetchNumber < refetches;
    if (isDisposed || isOvertaken) return;
    if (mustWait()) scheduleRefetch();
    else if (fetched) transcriptChanged(conversationId, fetched);
  }

  function scheduleRefetch() {
    timer ??= setTimeout(() => {
      timer = undefined;
      void refetch();
    }, REFETCH_DELAY_MS);
  }

  function cancelScheduled() {
    clearTimeout(timer);
    timer = undefined;
  }

  /**
   * The window's own stream has told all this already. The two streams run side by side, so the last events of an own
   * turn may come here after it has ended there. After a failure nobody knows what the own stream has missed.
   */
  function isToldByOwnStream(name: string): boolean {
    const own = localStreamsOf(conversationId);
    if (own.open === 0) {
      const hasFailed = useAcpRuntimeStore.getState().getRuntime(conversationId).status === "error";
      const isOver = performance.now() - own.lastEndedAt > OWN_TURN_TAIL_MS;
      if (isOver || hasFailed || own.started === lastOwnTurnToEnd) return false;
    }
    if (TURN_ENDS.includes(name)) lastOwnTurnToEnd = own.started;
    return true;
  }

  /** Another window may send at the same moment, and then only one of them is heard. */
  function isOwnPrompt(payload: unknown): boolean {
    const { message } = payload as ConversationFrames["session/user_message"];
    const shown = useMessageStore.getState().getMessages(conversationId);
    return shown.some((one) => one.type === "user" && one.content === message.content);
  }

  function handle(event: AcpEvent) {
    if (isDisposed) return;
    const { name } = event;
    const isOnlyToldHere = name === "queue/update" || name === "subagents/update";
    if (!isOnlyToldHere && isToldByOwnStream(name)) {
      if (name === "session/user_message" && !isOwnPrompt(event.payload)) scheduleRefetch();
      return;
    }
    switch (name) {
      case "queue/update":
        dispatcher.dispatch(conversationId, event);
        scheduleRefetch();
        break;
      case "session/user_message":
        void refetch();
        break;
      case "session/update":
        dispatcher.dispatch(conversationId, event, { runtimeOnly: true });
        scheduleRefetch();
        break;
      case "session/prompt/complete":
        dispatcher.dispatch(conversationId, event);
        cancelScheduled();
        void refetch();
        break;
      case "error":
        dispatcher.dispatch(conversationId, event);
        void refetch();
        break;
      case "subagents/update":
      case "session/request_permission":
      case "session/elicitation_create":
      case "session/request_permission_resolved":
      case "session/elicitation_create_resolved":
        dispatcher.dispatch(conversationId, event);
        break;
    }
  }

  return {
    handle,
    dispose() {
      isDisposed = true;
      cancelScheduled();
    },
  };
}
