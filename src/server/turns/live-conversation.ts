import { randomUUID } from "node:crypto";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { ConversationStatus, PendingQueueItem } from "#service-api/conversations.ts";
import type { ConversationFrame } from "#service-api/events.ts";
import type { PermissionToolCall, SessionUpdate, UserMessage } from "#service-api/messages.ts";
import { USER_ANSWER_META_KEY } from "#transcript/harness-meta.ts";
import { mergeToolCallMeta } from "#transcript/tool-call.ts";
import type { AgentSessionEvents } from "../agents/port.ts";
import type { EventStream } from "../http/event-stream.ts";
import { describeError } from "../process/log.ts";
import { AllowedCommands } from "./allowed-commands.ts";
import { type AgentNews, ConversationAgent, type ConversationAgentOptions } from "./conversation-agent.ts";
import { ConversationChannel } from "./conversation-channel.ts";
import { type HandedOver, HandedOverLinks } from "./handed-over.ts";
import { InactivityClock } from "./inactivity-clock.ts";
import { MessageQueue } from "./message-queue.ts";
import {
  OpenRequests,
  type PendingRequest,
  type RequestAnswer,
  type RequestContent,
  type RequestKind,
  resolvedFrame,
} from "./open-requests.ts";
import { PromptReader } from "./prompt-reader.ts";
import { runPrompt, type StopOrder } from "./run-prompt.ts";
import {
  agentSilent,
  CANCELLED,
  completeFrame,
  lastFrame,
  notSaved,
  statusAfter,
  type TurnEnd,
} from "./turn-end.ts";
import { type PromptInput, TurnRecorder, type TurnRecorderOptions } from "./turn-recorder.ts";

export interface LiveConversationOptions
  extends Omit<ConversationAgentOptions, "events">,
    TurnRecorderOptions {
  inactivityLimitMs: number;
  initialStatus: ConversationStatus;
  remindersFor(news: AgentNews): string[];
  /** The running turn was ended by somebody else than the agent. */
  onStopped(): void;
  onStatus(status: ConversationStatus, userText: string): void;
  onTitle(title: string): void;
  /** Everything that windows are told of the conversation. */
  onFrame(frame: ConversationFrame): void;
}

interface Turn {
  clock: InactivityClock;
  reader: PromptReader | undefined;
  isStopping: boolean;
  stop(order: StopOrder): void;
}

const CANCEL_PATIENCE_MS = 10_000;
const FAILURE_PATIENCE_MS = 5000;
/** Every window hears the beginning of a prompt at each change of the status, and shows some words of it. */
const TOLD_TEXT_LENGTH = 500;

/**
 * Everything that happens in one conversation, one thing after the other: agent, tools, windows and the clock all act on
 * it at the same time. Each change is made, stored, numbered and sent in one go, without waiting in between, so that
 * windows hear of everything in the order in which it happened.
 */
export class LiveConversation {
  readonly agent: ConversationAgent;
  readonly #options: LiveConversationOptions;
  readonly #channel: ConversationChannel;
  readonly #requests: OpenRequests;
  readonly #recorder: TurnRecorder;
  readonly #queue: MessageQueue;
  readonly #allowedCommands = new AllowedCommands();
  readonly #handedOver = new HandedOverLinks();
  #turn: Turn | undefined;
  #ended: Promise<TurnEnd> | undefined;
  #status: ConversationStatus;
  /** What the status goes back to when nothing runs and nobody is asked. */
  #restingStatus: ConversationStatus;
  #userText = "";
  #isClosed = false;

  constructor(options: LiveConversationOptions) {
    const { conversation, store, initialStatus } = options;
    this.#options = options;
    this.#channel = new ConversationChannel(options.onFrame);
    this.#status = initialStatus;
    this.#restingStatus = initialStatus;
    this.#recorder = new TurnRecorder(options, (error) =>
      this.#stop({ end: notSaved(error), patienceMs: FAILURE_PATIENCE_MS }),
    );
    this.#requests = new OpenRequests({
      conversationId: conversation.id,
      send: (frame) => this.#send(frame),
      onOpened: (id, kind) => this.#recorder.save(() => store.openRequest(conversation.number, id, kind)),
      onResolved: (id) => this.#recorder.save(() => store.resolveRequest(id)),
    });
    this.#queue = new MessageQueue({
      conversation,
      store,
      onChange: (items) => void this.#channel.send({ name: "queue/update", payload: { items } }),
    });
    const { runner, target, environmentOf, requireTrust, onPermittedForGood, log } = options;
    this.agent = new ConversationAgent({
      conversation,
      runner,
      store,
      target,
      environmentOf,
      requireTrust,
      onPermittedForGood,
      events: this.#agentEvents(),
      log,
    });
  }

  get isRunning(): boolean {
    return this.#turn !== undefined;
  }

  /** The one that runs or, when none does, the last one of this run of the program. */
  get latestTurnId(): string | undefined {
    return this.#recorder.latestTurnId;
  }

  /** Whether a window shows it now. */
  get isOnScreen(): boolean {
    return this.#channel.hasReaders;
  }

  /** Whether anybody would miss what is kept in memory only. */
  get isInUse(): boolean {
    return (
      this.isRunning ||
      this.agent.isOpen ||
      this.isOnScreen ||
      !this.#requests.isEmpty ||
      this.#recorder.hasUnsavedEnd
    );
  }

  get pendingRequest(): PendingRequest | undefined {
    return this.#requests.oldest;
  }

  /** Begins a turn, or fails with a text for the user. The stream and whoever waits are told how it ends. */
  prompt(prompt: PromptInput, stream?: EventStream): Promise<TurnEnd> {
    if (this.#turn) {
      throw new ServiceFailure(409, "The agent is still working on the previous message.", {
        code: "agent_busy",
      });
    }
    return this.#begin(prompt, stream).ended;
  }

  /** Says it to the agent as soon as that is free. In the transcript its id is `userMessageId` of this one. */
  enqueue({ id = randomUUID(), ...message }: Omit<PendingQueueItem, "id"> & { id?: string }): void {
    if (this.#turn) this.#queue.add({ id, ...message });
    else this.#begin({ id, files: [], ...message });
  }

  withdraw(queueItem: string): void {
    this.#queue.withdraw(queueItem);
  }

  /** Says it to the agent now, in the middle of its turn if there is one. Agents may refuse, and then it goes on waiting. */
  steer(queueItem: string): Promise<UserMessage> {
    return this.#queue.deliver(queueItem, async ({ id, text, files = [] }) => {
      const words = { text, files };
      const begin = () => this.#begin({ ...words, id, queuedAs: id }).message;
      // An agent that is being stopped would hear it and forget it.
      if (this.#turn?.isStopping) await this.#ended;
      if (!this.#turn) return begin();
      try {
        await this.agent.steer(words);
      } catch (cause) {
        // The turn may have ended by itself at this very moment.
        if (!this.#turn) return begin();
        if (cause instanceof ServiceFailure) throw cause;
        const words = describeError(cause);
        throw new ServiceFailure(409, `${words} The message stays in the queue.`, {
          code: "steering_refused",
          values: { words },
          cause,
        });
      }
      const message = this.#recorder.steer(id, words);
      this.#send(this.#heard(message));
      this.#queue.tell();
      return message;
    });
  }

  #begin(prompt: PromptInput, stream?: EventStream): { message: UserMessage; ended: Promise<TurnEnd> } {
    if (this.#isClosed)
      throw new ServiceFailure(503, "The conversation is being closed.", { code: "conversation_closing" });
    const message = this.#recorder.begin(prompt.id ?? randomUUID(), prompt);
    this.#channel.send(this.#heard(message));
    if (prompt.queuedAs) this.#queue.tell();

    const { inactivityLimitMs, remindersFor } = this.#options;
    const { promise: stopped, resolve: stop } = Promise.withResolvers<StopOrder>();
    const clock = new InactivityClock(inactivityLimitMs, () =>
      this.#stop({ end: agentSilent(inactivityLimitMs), patienceMs: FAILURE_PATIENCE_MS }),
    );
    const turn = { clock, stop, isStopping: false, reader: stream && this.#readerOfPrompt(stream, clock) };
    this.#turn = turn;
    this.#userText = prompt.text.slice(0, TOLD_TEXT_LENGTH);
    this.#tellStatus();
    const reminders = () => remindersFor(this.agent.takeNews());
    const ended = runPrompt(this.agent, { ...prompt, reminders }, stopped).then((end) =>
      this.#finish(turn, end),
    );
    this.#ended = ended;
    return { message, ended };
  }

  /** The user wants the running turn to end. If none runs, he has what he wanted. */
  cancel(): void {
    // An agent that waits for an answer isn't done, whatever it makes of getting none.
    this.#stop({ end: CANCELLED, patienceMs: CANCEL_PATIENCE_MS, mayBeDone: this.#requests.isEmpty });
  }

  /** Ends whatever runs, without waiting for the agent. */
  async close(end: TurnEnd): Promise<void> {
    this.#isClosed = true;
    this.#stop({ end, patienceMs: 0 });
    await this.#ended;
    this.#requests.withdrawAll();
  }

  pauseClock(): (() => void) | undefined {
    return this.#turn?.clock.pause();
  }

  /** Asks the user. Undefined is the answer when the request was withdrawn, or the turn is being stopped. */
  ask<Kind extends RequestKind>(
    kind: Kind,
    content: RequestContent<Kind>,
  ): { requestId: string; answer: Promise<RequestAnswer<Kind> | undefined> } {
    if (this.#turn?.isStopping) return { requestId: "", answer: Promise.resolve(undefined) };
    const goOn = this.#turn?.clock.pause();
    const request = this.#requests.add(kind, content);
    if (goOn) void request.answer.then(goOn);
    this.#changeStatus();
    return request;
  }

  /** Whether the agent, or a sub-agent of it, may do what it wants to. Answers the option that is chosen. */
  askPermission(request: RequestContent<"permission">): Promise<string | undefined> {
    return this.#allowedCommands.decide(request, async (question) => {
      const answer = await this.ask("permission", question).answer;
      return answer?.optionId;
    });
  }

  answer<Kind extends RequestKind>(kind: Kind, requestId: string, answer: RequestAnswer<Kind>): void {
    this.#requests.answer(kind, requestId, answer);
    this.#changeStatus();
  }

  /** A tool of the service's own has made something for the user. To be told before the agent hears the tool's answer. */
  handOver(made: HandedOver): void {
    if (this.#turn) this.#handedOver.add(made);
  }

  /** Sends everything from here on, and before it what the reader has missed since the frame that it names. */
  follow(stream: EventStream, lastId: string | undefined): void {
    this.#channel.follow(stream, lastId, () => this.#presentState());
  }

  cutReaders(): void {
    this.#channel.cut();
  }

  forgetFrames(): void {
    this.#channel.forgetFrames();
  }

  #stop(order: StopOrder): void {
    const turn = this.#turn;
    if (!turn || turn.isStopping) return;
    turn.isStopping = true;
    this.#requests.withdrawAll();
    this.#changeStatus();
    turn.stop(order);
  }

  #finish(turn: Turn, end: TurnEnd): TurnEnd {
    const wasStopped = turn.isStopping;
    if (wasStopped) this.#options.onStopped();
    turn.clock.stop();
    turn.isStopping = true;
    this.#requests.withdrawAll();
    this.#handedOver.clear();
    const told = this.#recorder.end(end);
    this.#tellFleet();
    const { usage, editedFiles } = this.#recorder;
    this.#send(lastFrame(this.#options.conversation.id, told, { usage, editedFiles }));
    turn.reader?.end();
    this.#turn = undefined;
    this.#restingStatus = statusAfter(told);
    // After a cancel or a failure the user decides how to go on.
    if (wasStopped || this.#restingStatus !== "idle" || !this.#beginNext()) this.#tellStatus();
    return told;
  }

  /** Answers whether there was anything to begin. */
  #beginNext(): boolean {
    const next = this.#queue.next;
    if (!next) return false;
    try {
      this.#begin({ files: [], ...next, queuedAs: next.id });
      return true;
    } catch (error) {
      this.#options.log.error({ conversation: this.#options.conversation.id, error }, "queue.notContinued");
      return false;
    }
  }

  #agentEvents(): AgentSessionEvents {
    return {
      onUpdate: (update) => this.#takeUpdate(update),
      onActivity: () => this.#turn?.clock.touch(),
      onPermission: async (request) => {
        const optionId = await this.askPermission(request);
        const chosen = request.options.find((option) => option.optionId === optionId);
        if (request.toolCall && chosen?.kind.startsWith("reject"))
          this.#takeUpdate(refusedCall(request.toolCall));
        return { optionId };
      },
      onElicitation: async (request) => {
        const answer = await this.ask("elicitation", request).answer;
        return answer ?? { action: "cancel" };
      },
      onInfo: () => {},
      onTitle: (title) => {
        const name = title.replace(/\s+/g, " ").trim();
        if (name) this.#options.onTitle(name);
      },
    };
  }

  #takeUpdate(update: SessionUpdate): void {
    this.#turn?.clock.touch();
    const entry = this.#recorder.take(update);
    // Before the first prompt a window would take any update for a reason to fetch the still empty transcript.
    if (!this.#turn && !entry) return;
    this.#send({ name: "session/update", payload: { sessionId: this.#options.conversation.id, update } });
    if (entry && this.#recorder.concernsFleet(entry)) this.#tellFleet();
    const completion = entry && this.#handedOver.completionOf(entry);
    if (completion) this.#takeUpdate(completion);
  }

  #tellFleet(): void {
    if (!this.#recorder.refreshFleet()) return;
    this.#channel.send({ name: "subagents/update", payload: { items: this.#recorder.fleet } });
  }

  #heard(message: UserMessage): ConversationFrame {
    return { name: "session/user_message", payload: { sessionId: this.#options.conversation.id, message } };
  }

  #send(frame: ConversationFrame): void {
    const text = this.#channel.send(frame);
    this.#turn?.reader?.send(text);
  }

  /** What a window needs that has missed something: the first frame alone makes it fetch the transcript. */
  #presentState(): ConversationFrame[] {
    const { conversation, store } = this.#options;
    if (!store.hasTurns(conversation.number)) return [];
    const frames: ConversationFrame[] = [
      { name: "queue/update", payload: { items: this.#queue.items } },
      { name: "subagents/update", payload: { items: this.#recorder.fleet } },
      ...store.resolvedRequests(conversation.number).map(({ kind, id }) => resolvedFrame(kind, id)),
      ...this.#requests.frames,
    ];
    if (this.#status === "idle") {
      const stopReason = store.lastStopReason(conversation.number);
      frames.push(completeFrame(conversation.id, { stopReason }, this.#recorder));
    } else if (this.#recorder.usage) {
      const update = { sessionUpdate: "usage_update", ...this.#recorder.usage } as SessionUpdate;
      frames.push({ name: "session/update", payload: { sessionId: conversation.id, update } });
    }
    return frames;
  }

  #changeStatus(): void {
    const { conversation, store } = this.#options;
    if (this.#presentStatus === this.#status) return;
    this.#recorder.save(() => store.setStatus(conversation.number, this.#presentStatus));
    this.#tellStatus();
  }

  #tellStatus(): void {
    if (this.#presentStatus === this.#status) return;
    this.#status = this.#presentStatus;
    this.#options.onStatus(this.#status, this.#userText);
  }

  get #presentStatus(): ConversationStatus {
    return this.#requests.status ?? (this.#turn ? "running" : this.#restingStatus);
  }

  #readerOfPrompt(stream: EventStream, clock: InactivityClock): PromptReader {
    let goOn = () => {};
    return new PromptReader(stream, (isHeld) => {
      this.agent.hold(isHeld);
      if (isHeld) goOn = clock.pause();
      else goOn();
    });
  }
}

/** Keeps the user's word in the transcript. Some agents tell of a call only once it is allowed. */
function refusedCall({ _meta, ...call }: PermissionToolCall): SessionUpdate {
  const answer = { [USER_ANSWER_META_KEY]: { refused: true } };
  const meta = mergeToolCallMeta(_meta, answer);
  return { ...call, sessionUpdate: "tool_call_update", status: "failed", _meta: meta } as SessionUpdate;
}
