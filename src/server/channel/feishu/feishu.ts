/*
 * Keeps a bot connected to the platform and carries messages, answers and button presses between
 * it and the service. A background loop fetches the bot's id, opens the long connection, waits
 * until it is lost and starts again after a pause, until the platform refuses or `close` is
 * called. Incoming events go through the handlers to `events`; cards go out through `deliver`,
 * which repeats failed calls and remembers them so that `close` can give them a moment. The
 * `closing` signal ends the loop, the pauses and the connection alike.
 */
import { randomUUID } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import { describeError } from "../../process/log.ts";
import { notices } from "../bot-words.ts";
import type { ChatRequest, ConnectionState, ConnectToChats } from "../chat-platform.ts";
import { AnswerCards } from "./answer-cards.ts";
import { createFeishuApi, type FeishuAccess, type FeishuApi, FeishuRefusal } from "./api.ts";
import { noticeCard, requestCard } from "./cards.ts";
import type { EventHandlers } from "./long-connection.ts";
import { type MessageEvent, readMessage } from "./message.ts";

const RETRY_PAUSES_MS = [1000, 2000, 5000, 10_000, 30_000];
const LONGEST_PAUSE_MS = 60_000;
const LAST_WORDS_WAIT_MS = 800;
/** The platform's name for a small picture that is put below a message. */
const AT_WORK = "OnIt";

interface CardEvent {
  operator?: { open_id?: string };
  action?: { value?: { requestId?: string; optionId?: string } };
}

/** A bot on Feishu, or on Lark, which is the same elsewhere. */
export const connectFeishu: ConnectToChats<FeishuAccess> = (access, events, log) => {
  // AnswerCards gets this same wrapped object, so answers, notices and requests share one queue of
  // replies.
  const api = inOrder(createFeishuApi(access));
  const closing = new AbortController();
  /** What the chats have not got yet. */
  const onTheirWay = new Set<Promise<unknown>>();
  // `cardId` is a promise because `ask` returns before the card has been sent, and `settle` may
  // come before that too.
  const requests = new Map<string, ChatRequest & { cardId: Promise<string | undefined> }>();
  let botId = "";
  /** The request whose button is being pressed: its new card is the answer to that. */
  let pressed: { requestId: string; card?: object } | undefined;

  const handlers: EventHandlers = {
    "im.message.receive_v1"(event: MessageEvent) {
      const message = readMessage(event, botId);
      if (message) events.onMessage(message);
    },
    "card.action.trigger"({ operator, action }: CardEvent) {
      const { requestId, optionId } = action?.value ?? {};
      if (!requestId || !optionId || !operator?.open_id) return undefined;
      const press: typeof pressed = { requestId };
      // Set only while `onChoice` runs, which is synchronous. A `settle` for the same request
      // within that time leaves its card here; `press` still holds it after `pressed` is cleared.
      pressed = press;
      const isHeard = events.onChoice({ requestId, optionId, sender: operator.open_id });
      pressed = undefined;
      if (!isHeard) return undefined;
      // An earlier run of the program may have asked.
      return { card: { type: "raw", data: press.card ?? noticeCard(notices.tooLate) } };
    },
  };

  async function stayConnected(): Promise<void> {
    for (let failures = 0; !closing.signal.aborted; failures++) {
      let state: ConnectionState;
      try {
        // Asked anew for each attempt. `botId` discards the old token, so a refused app id or
        // secret shows here, before a connection is opened; and the handlers know the bot's id
        // before the first event.
        botId = await api.botId();
        // Loaded only here: its library is large, and few have a chat.
        const { openLongConnection } = await import("./long-connection.ts");
        const connection = await openLongConnection(access, handlers, log);
        closing.signal.addEventListener("abort", connection.close);
        // A listener added to a signal that is already aborted is never called, so a connection
        // that opened during `close` has to be closed by hand.
        if (closing.signal.aborted) connection.close();
        else events.onState({ isConnected: true });
        await connection.lost;
        // The pause after a loss is the shortest again, 1 s. If the next attempt fails, it is
        // followed by 2 s, then 5 s, up to 60 s from the sixth step on.
        failures = 0;
        state = LOST;
      } catch (error) {
        state = error instanceof FeishuRefusal ? refused(error.message) : unreachable(describeError(error));
      }
      // After `close` the end of the connection is intended and isn't reported as a loss.
      if (closing.signal.aborted) return;
      events.onState(state);
      if (!state.isConnected && state.isFinal) return;
      await rest(failures);
    }
  }

  /** Fails when the connection is closed. */
  const rest = (failures: number) =>
    pause(RETRY_PAUSES_MS[failures] ?? LONGEST_PAUSE_MS, undefined, { signal: closing.signal });

  /** Calls until it has gone well, or never will. */
  async function insist<T>(call: () => Promise<T>): Promise<T> {
    for (let failures = 0; ; failures++) {
      try {
        return await call();
      } catch (error) {
        // A refusal would be the same the next time. Any other error is tried again without limit,
        // until `closing` makes `rest` fail.
        if (error instanceof FeishuRefusal) throw error;
        await rest(failures);
      }
    }
  }

  function deliver<T>(call: () => Promise<T>): Promise<T> {
    const delivery = insist(call);
    // `settled` never rejects, so `close` can wait for all of them together; the caller gets
    // `delivery` and has to deal with its failure. Failures after `close` has begun aren't logged.
    const settled = delivery.then(
      () => {},
      (error) => closing.signal.aborted || log.warn({ error }, "channel.notDelivered"),
    );
    onTheirWay.add(settled);
    void settled.then(() => onTheirWay.delete(settled));
    return delivery;
  }

  function showCard(messageId: string, card: object): Promise<string> {
    // Made once, outside the repeated call: if a reply arrived but its response was lost, the next
    // try with the same key makes no second message.
    const key = randomUUID();
    return deliver(() => api.reply(messageId, "interactive", card, key));
  }

  async function showInstead(cardId: Promise<string | undefined>, card: object): Promise<void> {
    // No id means that the question never reached the chat, so there is no card to change.
    const id = await cardId;
    if (id) await deliver(() => api.updateCard(id, card)).catch(() => {});
  }

  // Runs synchronously only as far as the first `await`, so `onState` isn't called before the
  // caller has its connection; channel.ts compares the two there.
  stayConnected().catch(() => {});

  return {
    acknowledge: (messageId) => void api.react(messageId, AT_WORK).catch(() => {}),
    answer: (messageId) => new AnswerCards(api, messageId, deliver),
    async tell(messageId, words) {
      await showCard(messageId, noticeCard(words));
    },
    ask(messageId, request) {
      const cardId = showCard(messageId, requestCard(request)).catch(() => undefined);
      requests.set(request.requestId, { ...request, cardId });
    },
    settle(requestId, outcome) {
      const request = requests.get(requestId);
      if (!request) return;
      // A second `settle` for the same request finds nothing and changes nothing.
      requests.delete(requestId);
      const card = requestCard(request, outcome);
      if (pressed?.requestId === requestId) pressed.card = card;
      else void showInstead(request.cardId, card);
    },
    groupName: (chatId) => api.chatName(chatId).catch(() => undefined),
    async close() {
      // Aborting first stops further retries; calls already under way get up to 800 ms to finish.
      closing.abort();
      await Promise.race([Promise.all(onTheirWay), pause(LAST_WORDS_WAIT_MS)]);
    },
  };
};

/** Nobody should read an answer above the question that it follows. */
function inOrder(api: FeishuApi): FeishuApi {
  let last: Promise<unknown> = Promise.resolve();
  return {
    ...api,
    reply(...message) {
      const sent = last.then(() => api.reply(...message));
      // The failure is swallowed only for the queue, so that the next reply still goes out; the
      // caller sees it through `sent`. Calls other than `reply` don't queue.
      last = sent.catch(() => {});
      return sent;
    },
  };
}

const LOST: ConnectionState = {
  isConnected: false,
  isFinal: false,
  problem: {
    error: "The connection to the chat platform was lost; the program connects again.",
    code: "chat_lost",
  },
};

/**
 * Being final, this ends the loop; another attempt needs a new call of `connectFeishu`.
 */
function refused(words: string): ConnectionState {
  const error = `The chat platform refuses the connection: ${words}. Check the App ID, the App Secret and the domain.`;
  return { isConnected: false, isFinal: true, problem: { error, code: "chat_refused", values: { words } } };
}

function unreachable(words: string): ConnectionState {
  const error = `The chat platform can't be reached; the program goes on trying. ${words}`;
  return {
    isConnected: false,
    isFinal: false,
    problem: { error, code: "chat_unreachable", values: { words } },
  };
}
