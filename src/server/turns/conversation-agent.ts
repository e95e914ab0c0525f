import type { AgentDescriptor } from "#harness-contract/agents.ts";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { ConfigOption, SessionInfo } from "#service-api/conversations.ts";
import type { AgentRunner, AgentSession, AgentSessionEvents } from "../agents/port.ts";
import { describeError, type Log } from "../process/log.ts";
import type { TurnStore } from "./store.ts";

export interface ConversationAgentOptions {
  conversation: { id: string; number: number };
  runner: AgentRunner;
  store: TurnStore;
  /** Who works where, as the conversation has it now. Fails with a text for the user. */
  target(): { agent: AgentDescriptor; folder: string };
  /** Changes whenever the agent would have to be started anew to notice. */
  environmentOf(agent: AgentDescriptor): string;
  /** Fails with a text for the user where no agent may be started yet. */
  requireTrust(folder: string): void;
  onPermittedForGood(): void;
  events: AgentSessionEvents;
  log: Log;
}

/** What the first prompt has to tell an agent that has just been started. */
export interface AgentNews {
  isNew: boolean;
  /** The earlier part of the conversation. */
  hasForgotten: boolean;
}

const NO_NEWS: AgentNews = { isNew: false, hasForgotten: false };
const MODE = "mode";
const ASKING_MODE = "default";
/** What an agent sends once its model answers; other news come earlier. */
const WORDS = new Set(["agent_message_chunk", "agent_thought_chunk", "tool_call"]);
/** Why a start was broken off. */
const START_AGAIN = new Error("The agent is started again.");

/** The agent process of one conversation. It is started when somebody needs it, and started again when it has gone. */
export class ConversationAgent {
  readonly #options: ConversationAgentOptions;
  #session: AgentSession | undefined;
  #opening: Promise<AgentSession> | undefined;
  #ending: Promise<void> | undefined;
  #life = new AbortController();
  #environment = "";
  #isWorking = false;
  #hasSpoken = false;
  #lastUsedAt = 0;
  #news = NO_NEWS;
  #isAwaited = false;

  constructor(options: ConversationAgentOptions) {
    this.#options = options;
  }

  get isOpen(): boolean {
    return this.#session !== undefined || this.#opening !== undefined;
  }

  /** Whether somebody waits for the first word after a start. */
  get keepsWaiting(): boolean {
    return (this.#opening !== undefined || this.#isWorking) && !this.#hasSpoken;
  }

  /** The agent's own name for what it works on. */
  get sessionId(): string | undefined {
    return this.#session?.id;
  }

  get lastUsedAt(): number {
    return this.#lastUsedAt;
  }

  /** While the work goes on, nothing ends the agent but the turn itself. */
  async work<T>(work: () => Promise<T>): Promise<T> {
    this.#isWorking = true;
    try {
      return await work();
    } finally {
      this.#isWorking = false;
      this.#lastUsedAt = Date.now();
    }
  }

  /**
   * One start at a time: whoever comes while the agent starts waits for the same one. An agent that wants its user to sign
   * in may bother him only when he waits for it, not because he has begun to write.
   */
  async session({ isAwaited = false } = {}): Promise<AgentSession> {
    this.#isAwaited ||= isAwaited;
    this.#lastUsedAt = Date.now();
    if (!this.#isWorking) this.endIfOutdated();
    if (this.#session) return this.#session;
    this.#opening ??= this.#open().finally(() => {
      this.#opening = undefined;
      this.#isAwaited = false;
    });
    return this.#opening;
  }

  async info(): Promise<SessionInfo> {
    return (await this.session()).info();
  }

  async setOption(configId: string, value: string): Promise<ConfigOption[]> {
    const session = await this.session();
    const configOptions = await session.setConfigOption(configId, value);
    this.#remember({ ...this.#chosenOptions(), [configId]: value });
    return configOptions;
  }

  /** Says something to the agent while it works. */
  async steer(words: { text: string; files: string[] }): Promise<void> {
    if (!this.#session) {
      throw new ServiceFailure(409, "The agent is still starting. The message stays in the queue.", {
        code: "agent_starting",
      });
    }
    await this.#session.steer(words);
  }

  takeNews(): AgentNews {
    const news = this.#news;
    this.#news = NO_NEWS;
    return news;
  }

  /** While held, the agent waits until its words are read. */
  hold(isHeld: boolean): void {
    this.#session?.hold(isHeld);
  }

  /** Whether settings have changed since the agent was started. */
  get isOutdated(): boolean {
    if (!this.isOpen) return false;
    try {
      return this.#environment !== this.#presentEnvironment(this.#options.target());
    } catch {
      // An agent that was deleted, or a folder that has gone: the next start says so.
      return true;
    }
  }

  /** Leaves one alone that is still starting, since somebody waits for it; the next who needs it comes here again. */
  endIfOutdated(): void {
    if (this.#session && this.isOutdated) void this.end();
  }

  /** Whoever waits for the agent gets another one, started under the present settings. */
  startAgainIfOutdated(): void {
    if (this.#opening && this.isOutdated) this.#life.abort(START_AGAIN);
  }

  /** Ends the process. Whoever waits for its start is told; the next one who needs it starts it again. */
  end(): Promise<void> {
    this.#life.abort();
    const session = this.#session;
    this.#session = undefined;
    if (session) this.#ending = session.end();
    return this.#ending ?? Promise.resolve();
  }

  async #open(): Promise<AgentSession> {
    try {
      return await this.#start();
    } catch (error) {
      if (error !== START_AGAIN) throw error;
      return this.#open();
    }
  }

  async #start(): Promise<AgentSession> {
    const { conversation, runner, store } = this.#options;
    const life = new AbortController();
    this.#life = life;
    this.#hasSpoken = false;
    // Two processes on one session would each overwrite what the other remembers.
    await this.#ending;
    const target = this.#options.target();
    this.#options.requireTrust(target.folder);
    this.#environment = this.#presentEnvironment(target);
    const earlier = store.agentMemory(conversation.number).session;
    const session = await runner.open(
      {
        agent: target.agent,
        conversationId: conversation.id,
        cwd: target.folder,
        mayAskUser: () => this.#isAwaited,
        signal: life.signal,
        ...(earlier && { resume: earlier }),
      },
      this.#eventsDuring(life.signal),
    );
    void session.exited.then(() => {
      life.abort();
      if (this.#session === session) this.#session = undefined;
    });
    try {
      store.setSession(conversation.number, session.id);
      await this.#applyOptions(session);
      if (life.signal.reason === START_AGAIN) throw START_AGAIN;
      if (life.signal.aborted)
        throw new ServiceFailure(502, "The agent has ended right after its start.", {
          code: "agent_ended_at_start",
        });
    } catch (error) {
      this.#ending = session.end();
      throw error;
    }
    this.#news = { isNew: true, hasForgotten: !session.resumed };
    this.#session = session;
    return session;
  }

  #presentEnvironment({ agent, folder }: { agent: AgentDescriptor; folder: string }): string {
    return `${folder}\n${this.#options.environmentOf(agent)}`;
  }

  /** An agent may forget what the user has chosen, and some begin in a mode that runs commands without asking. */
  async #applyOptions(session: AgentSession): Promise<void> {
    const chosen = this.#chosenOptions();
    // The choice of a model decides what else there is to choose, so each look is a fresh one.
    for (const id of session.info().configOptions.map((option) => option.id)) {
      const option = session.info().configOptions.find((one) => one.id === id);
      if (!option) continue;
      const isMode = isModeOption(option);
      const wanted = chosen[id] ?? (isMode ? ASKING_MODE : undefined);
      const isOffered = option.options.some(({ value }) => value === wanted);
      if (wanted === undefined || !isOffered || option.currentValue === wanted) continue;
      try {
        await session.setConfigOption(id, wanted);
      } catch (cause) {
        if (isMode) {
          const name = option.options.find(({ value }) => value === wanted)?.name ?? wanted;
          throw new ServiceFailure(502, `The agent could not be switched to the mode "${name}".`, {
            code: "mode_refused",
            values: { mode: name, words: describeError(cause) },
            cause,
          });
        }
        this.#options.log.warn({ option: id, error: cause }, "agent.optionRefused");
      }
    }
  }

  /**
   * An agent that has left a mode by itself, a finished plan for example, must not be put back into it later. Nor may it
   * be put into the one that it went to: the user has not chosen that for good.
   */
  #forgetLeftMode(options: ConfigOption[]): void {
    const mode = options.find(isModeOption);
    const { [mode?.id ?? ""]: chosen, ...others } = this.#chosenOptions();
    if (mode && chosen !== undefined && chosen !== mode.currentValue) this.#remember(others);
  }

  #chosenOptions(): Record<string, string> {
    const { conversation, store } = this.#options;
    return store.agentMemory(conversation.number).options;
  }

  #remember(options: Record<string, string>): void {
    const { conversation, store } = this.#options;
    store.setOptions(conversation.number, options);
  }

  /** What an ended agent still says is for nobody. */
  #eventsDuring(life: AbortSignal): AgentSessionEvents {
    const { events } = this.#options;
    return {
      onUpdate: (update) => {
        if (life.aborted) return;
        this.#hasSpoken ||= WORDS.has(update.sessionUpdate);
        events.onUpdate(update);
      },
      onPermission: async (request) => {
        if (life.aborted) return { optionId: undefined };
        const answer = await events.onPermission(request);
        const chosen = request.options.find(({ optionId }) => optionId === answer.optionId);
        if (chosen?.kind === "allow_always") this.#options.onPermittedForGood();
        return answer;
      },
      onElicitation: async (request) => (life.aborted ? { action: "cancel" } : events.onElicitation(request)),
      onActivity: () => !life.aborted && events.onActivity(),
      onTitle: (title) => !life.aborted && events.onTitle(title),
      onInfo: (info) => {
        if (life.aborted || !this.#session) return;
        this.#forgetLeftMode(info.configOptions);
        events.onInfo(info);
      },
    };
  }
}

function isModeOption({ id, category }: ConfigOption): boolean {
  return category === MODE || id === MODE;
}
