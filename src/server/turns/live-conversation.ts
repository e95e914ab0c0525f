import { randomUUID } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import type { ConversationStatus, SubAgentFleetItem } from "#service-api/conversations.ts";
import type { ConversationFrame, PromptResponse } from "#service-api/events.ts";
import type { SessionUpdate, StoredMessage } from "#service-api/messages.ts";
import type { AgentSessionEvents } from "../agents/port.ts";
import type { EventStream } from "../http/event-stream.ts";
import { ServiceFailure } from "../http/failures.ts";
import type { TranscriptSaver } from "../transcripts/saver.ts";
import type { TranscriptStore } from "../transcripts/store.ts";
import { Transcript } from "../transcripts/transcript.ts";
import { type AgentNews, ConversationAgent, type ConversationAgentOptions } from "./conversation-agent.ts";
import { ConversationChannel } from "./conversation-channel.ts";
import { InactivityClock } from "./inactivity-clock.ts";
import {
  OpenRequests,
  type PendingRequest,
  type RequestAnswer,
  type RequestContent,
  type RequestKind,
} from "./open-requests.ts";
import { PromptReader } from "./prompt-reader.ts";
import { runPrompt, type StopOrder } from "./run-prompt.ts";
import {
  agentSilent,
  CANCELLED,
  completeFrame,
  describeSaveFailure,
  lastFrame,
  notSaved,
  settleLateEntries,
  settleTranscript,
  statusAfter,
  stopReasonOf,
  type TurnEnd,
} from "./turn-end.ts";

export interface LiveConversationOptions extends Omit<ConversationAgentOptions, "events"> {
  transcripts: TranscriptStore;
  saver: TranscriptSaver;
  inactivityLimitMs: number;
  initialStatus: ConversationStatus;
  remindersFor(news: AgentNews): string[];
  onStatus(status: ConversationStatus, userText: string): void;
  onTitle(title: string): void;
}

export interface PromptInput {
  text: string;
  files: string[];
  /** Names the plug-in that sends the prompt in the user's place. */
  origin?: string;
}

interface Turn {
  id: string;
  clock: InactivityClock;
  reader: PromptReader | undefined;
  isStopping: boolean;
  stop(order: StopOrder): void;
}

const CANCEL_PATIENCE_MS = 10_000;
const FAILURE_PATIENCE_MS = 5000;
const SAVE_RETRY_MS = 5000;

/**
 * Everything that happens in one conversation, one thing after the other: agent, tools, windows and the clock all act on
 * it at the same time. Each change is made, stored, numbered and sent in one go, without waiting in between, so that
 * windows hear of everything in the order in which it happened.
 */
export class LiveConversation {
  readonly agent: ConversationAgent;
  readonly #options: LiveConversationOptions;
  readonly #channel = new ConversationChannel();
  readonly #requests: OpenRequests;
  readonly #transcript: Transcript;
  #turn: Turn | undefined;
  #ended: Promise<TurnEnd> | undefined;
  #status: ConversationStatus;
  /** What the status goes back to when nothing runs and nobody is asked. */
  #restingStatus: ConversationStatus;
  #userText = "";
  #usage: PromptResponse["usage"];
  #fleet: SubAgentFleetItem[];
  /** Stores the end of a turn that the disk has refused. */
  #saveEnd: (() => void) | undefined;

  constructor(options: LiveConversationOptions) {
    const { conversation, transcripts, store, initialStatus } = options;
    this.#options = options;
    this.#requests = new OpenRequests(conversation.id, (frame) => this.#send(frame));
    this.#transcript = new Transcript(transcripts, conversation.number);
    this.#status = initialStatus;
    this.#restingStatus = initialStatus;
    this.#usage = store.usage(conversation.number);
    this.#fleet = transcripts.subAgents(conversation.number);
    this.agent = new ConversationAgent({ ...options, events: this.#agentEvents() });
  }

  get isRunning(): boolean {
    return this.#turn !== undefined;
  }

  /** Whether anybody would miss what is kept in memory only. */
  get isInUse(): boolean {
    return (
      this.isRunning ||
      this.agent.isOpen ||
      this.#channel.hasReaders ||
      !this.#requests.isEmpty ||
      this.#saveEnd !== undefined
    );
  }

  get subAgentFleet(): SubAgentFleetItem[] {
    return this.#fleet;
  }

  get pendingRequest(): PendingRequest | undefined {
    return this.#requests.oldest;
  }

  /** Begins a turn, or fails with a text for the user. The stream and whoever waits are told how it ends. */
  prompt({ text, files, origin }: PromptInput, stream?: EventStream): Promise<TurnEnd> {
    if (this.#turn) {
      throw new ServiceFailure(409, "The agent is still working on the previous message.");
    }
    const { conversation, store, saver, inactivityLimitMs, remindersFor } = this.#options;
    const id = randomUUID();
    try {
      this.#saveEnd?.();
      this.#transcript.begin(id, { text, files, ...(origin && { origin }) });
      saver.save(this.#transcript, () => {
        store.begin(conversation.number, id);
        store.noteActivity(conversation.number);
        store.setStatus(conversation.number, "running");
      });
    } catch (cause) {
      this.#transcript.close();
      throw new ServiceFailure(503, describeSaveFailure(cause), { cause });
    }

    const { promise: stopped, resolve: stop } = Promise.withResolvers<StopOrder>();
    const clock = new InactivityClock(inactivityLimitMs, () =>
      this.#stop({ end: agentSilent(inactivityLimitMs), patienceMs: FAILURE_PATIENCE_MS }),
    );
    const turn: Turn = {
      id,
      clock,
      stop,
      isStopping: false,
      reader: stream && this.#readerOfPrompt(stream, clock),
    };
    this.#turn = turn;
    this.#userText = text;
    this.#tellStatus();
    const reminders = () => remindersFor(this.agent.takeNews());
    this.#ended = runPrompt(this.agent, { text, files, reminders }, stopped).then((end) =>
      this.#finish(turn, end),
    );
    return this.#ended;
  }

  /** The user wants the running turn to end. If none runs, he has what he wanted. */
  cancel(): void {
    this.#stop({ end: CANCELLED, patienceMs: CANCEL_PATIENCE_MS });
  }

  /** Ends whatever runs, without waiting for the agent. */
  async close(end: TurnEnd): Promise<void> {
    this.#stop({ end, patienceMs: 0 });
    await this.#ended;
    this.#requests.withdrawAll();
  }

  /** Asks the user. Undefined is the answer when the request was withdrawn. */
  ask<Kind extends RequestKind>(kind: Kind, content: RequestContent<Kind>) {
    const goOn = this.#turn?.clock.pause();
    const request = this.#requests.add(kind, content);
    if (goOn) void request.answer.then(goOn);
    this.#changeStatus();
    return request;
  }

  answer<Kind extends RequestKind>(kind: Kind, requestId: string, answer: RequestAnswer<Kind>): void {
    this.#requests.answer(kind, requestId, answer);
    this.#changeStatus();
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
    const { conversation, store, saver, transcripts, log } = this.#options;
    turn.clock.stop();
    turn.isStopping = true;
    this.#requests.withdrawAll();
    const hadAnswer = this.#transcript.hasAnswer;
    settleTranscript(this.#transcript, end);
    let told = end;
    const save = () =>
      saver.save(this.#transcript, () => {
        store.end(turn.id, stopReasonOf(end));
        store.noteActivity(conversation.number);
        store.setUsage(conversation.number, this.#usage);
        store.setStatus(conversation.number, statusAfter(told));
        transcripts.indexTurn(conversation.number, turn.id);
      });
    try {
      save();
    } catch (error) {
      log.error({ conversation: conversation.id, error }, "turn.endNotSaved");
      told = notSaved(error);
      this.#saveLater(save);
    }
    this.#refreshFleet();
    this.#send(lastFrame(conversation.id, told, { usage: this.#usage, hadAnswer }));
    turn.reader?.end();
    this.#turn = undefined;
    this.#restingStatus = statusAfter(told);
    this.#tellStatus();
    return told;
  }

  /** Until it works, no further turn begins: what the user reads would not be what is stored. */
  #saveLater(save: () => void): void {
    const retry = setInterval(() => {
      try {
        this.#saveEnd?.();
      } catch {
        // Told when the turn ended; the disk is still full.
      }
    }, SAVE_RETRY_MS);
    this.#saveEnd = () => {
      save();
      clearInterval(retry);
      this.#saveEnd = undefined;
    };
  }

  #agentEvents(): AgentSessionEvents {
    return {
      onUpdate: (update) => this.#takeUpdate(update),
      onActivity: () => this.#turn?.clock.touch(),
      onPermission: async (request) => {
        const answer = this.#turn?.isStopping ? undefined : await this.ask("permission", request).answer;
        return { optionId: answer?.optionId };
      },
      onElicitation: async (request) => {
        const answer = this.#turn?.isStopping ? undefined : await this.ask("elicitation", request).answer;
        return answer ?? { action: "cancel" };
      },
      onInfo: () => {},
      onTitle: this.#options.onTitle,
    };
  }

  #takeUpdate(update: SessionUpdate): void {
    this.#turn?.clock.touch();
    if (update.sessionUpdate === "usage_update") {
      const { sessionUpdate: _, ...usage } = update;
      this.#usage = usage;
    }
    const entry = this.#transcript.fold(update);
    // Before the first prompt a window would take any update for a reason to fetch the still empty transcript.
    if (!this.#turn && !entry) return;
    if (entry) this.#saveEntry(entry);
    this.#send({ name: "session/update", payload: { sessionId: this.#options.conversation.id, update } });
    if (entry) this.#noteSubAgent(entry);
  }

  #saveEntry(entry: StoredMessage): void {
    const { saver } = this.#options;
    // Sub-agents may go on after the answer; it stays the finished answer that it was.
    if (!this.#turn) settleLateEntries(this.#transcript);
    if (this.#transcript.isMilestone(entry)) this.#trySaving(() => saver.save(this.#transcript));
    else saver.saveSoon(this.#transcript, entry, (error) => this.#failToSave(error));
  }

  #trySaving(save: () => void): void {
    try {
      save();
    } catch (error) {
      this.#failToSave(error);
    }
  }

  #failToSave(error: unknown): void {
    this.#options.log.error({ conversation: this.#options.conversation.id, error }, "turn.notSaved");
    this.#stop({ end: notSaved(error), patienceMs: FAILURE_PATIENCE_MS });
  }

  #noteSubAgent(entry: StoredMessage): void {
    const parent = entry.type === "user" ? undefined : entry.parentToolUseId;
    const isNew = parent !== undefined && !this.#fleet.some(({ id }) => id === parent);
    const hasMoved =
      entry.type === "tool_call" &&
      this.#transcript.isMilestone(entry) &&
      this.#fleet.some(({ id }) => id === entry.toolCallId);
    if (isNew || hasMoved) this.#refreshFleet();
  }

  #refreshFleet(): void {
    const { conversation, transcripts, saver } = this.#options;
    this.#trySaving(() => saver.save());
    const fleet = transcripts.subAgents(conversation.number);
    if (isDeepStrictEqual(fleet, this.#fleet)) return;
    this.#fleet = fleet;
    this.#channel.send({ name: "subagents/update", payload: { items: fleet } });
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
      { name: "queue/update", payload: { items: [] } },
      { name: "subagents/update", payload: { items: this.#fleet } },
      ...this.#requests.frames,
    ];
    if (this.#status === "idle") {
      const stopReason = store.lastStopReason(conversation.number);
      frames.push(completeFrame(conversation.id, { stopReason }, this.#usage));
    }
    return frames;
  }

  #changeStatus(): void {
    const { conversation, store } = this.#options;
    if (this.#presentStatus === this.#status) return;
    this.#trySaving(() => store.setStatus(conversation.number, this.#presentStatus));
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
