import { statSync } from "node:fs";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { SessionInfo } from "#service-api/conversations.ts";
import type { ConversationFrame } from "#service-api/events.ts";
import type { AgentRunner } from "../agents/port.ts";
import type { ConversationStore, StoredConversation } from "../conversations/store.ts";
import type { GlobalEventHub } from "../events/global-events.ts";
import type { FileHistory } from "../file-history/file-history.ts";
import type { FolderTrust } from "../folder-trust/folder-trust.ts";
import type { Log } from "../process/log.ts";
import type { TranscriptSaver } from "../transcripts/saver.ts";
import type { TranscriptStore } from "../transcripts/store.ts";
import type { AgentNews } from "./conversation-agent.ts";
import { LiveConversation } from "./live-conversation.ts";
import { conversationSummary, timeReminder } from "./reminders.ts";
import type { TurnStore } from "./store.ts";
import { CANCELLED, SERVICE_STOPPED } from "./turn-end.ts";

export interface LiveConversationsOptions {
  conversations: ConversationStore;
  turns: TurnStore;
  transcripts: TranscriptStore;
  saver: TranscriptSaver;
  runner: AgentRunner;
  fileHistory: Pick<FileHistory, "editedFiles">;
  folderTrust: Pick<FolderTrust, "unapproved" | "require" | "notePermissionForGood">;
  /** Undefined when the agent was deleted. */
  findAgent(id: string | undefined): AgentDescriptor | undefined;
  environmentOf(agent: AgentDescriptor): string;
  /** What plug-ins want the agent to know before its next prompt. */
  pluginReminders(conversationId: string): string[];
  /** A turn was ended from outside. */
  onStopped(conversationId: string): void;
  /** Everything that windows are told of a conversation. */
  onFrame(conversationId: string, frame: ConversationFrame): void;
  events: GlobalEventHub;
  inactivityLimitMs: number;
  log: Log;
}

const TIDY_EVERY_MS = 60_000;
/** Each takes some hundred megabytes. */
const AGENTS_ALWAYS_KEPT = 4;

/** The conversations that something goes on in. */
export class LiveConversations {
  readonly #options: LiveConversationsOptions;
  readonly #live = new Map<string, LiveConversation>();
  readonly #tidying: NodeJS.Timeout;
  #isClosing = false;
  #warmingUp: Promise<void> | undefined;
  #nextToWarmUp: string | undefined;

  constructor(options: LiveConversationsOptions) {
    this.#options = options;
    this.#tidying = setInterval(() => this.#tidy(), TIDY_EVERY_MS);
    this.#tidying.unref();
  }

  get(id: string): LiveConversation {
    if (this.#isClosing)
      throw new ServiceFailure(503, "The program is being closed.", { code: "program_closing" });
    const known = this.#live.get(id);
    if (known) return known;
    const stored = this.#options.conversations.find(id);
    if (!stored)
      throw new ServiceFailure(404, "This conversation no longer exists.", { code: "conversation_gone" });
    const live = this.#open(stored);
    this.#live.set(id, live);
    return live;
  }

  /** What the agent with this session works on, or has worked on last. */
  findTurn(sessionId: string): { conversationId: string; turnId: string; folder: string } | undefined {
    const [conversationId, live] = this.#findSession(sessionId) ?? [];
    const folder = conversationId && this.#options.conversations.find(conversationId)?.folder;
    const turnId = live?.latestTurnId;
    return folder && turnId ? { conversationId, turnId, folder } : undefined;
  }

  /** What the conversation's agent offers. Where it may not be started yet, that is what it offers in an empty folder. */
  sessionInfo(id: string): Promise<SessionInfo> {
    const { agent } = this.get(id);
    if (agent.isOpen) return agent.info();
    const target = this.#targetOf(id);
    const isTrusted = this.#options.folderTrust.unapproved(target.folder).length === 0;
    return isTrusted ? agent.info() : this.#options.runner.sessionInfo(target.agent, undefined);
  }

  /** The conversation that the agent with this session works in. */
  bySession(sessionId: string): LiveConversation {
    const [, live] = this.#findSession(sessionId) ?? [];
    if (!live) throw new ServiceFailure(404, "No agent works in this session.", { code: "no_agent_at_work" });
    return live;
  }

  #findSession(sessionId: string): [id: string, live: LiveConversation] | undefined {
    return [...this.#live].find(([, { agent }]) => agent.sessionId === sessionId);
  }

  /** The agent is at work without a word. Answers what to call when it can speak again. */
  pauseClock(id: string): () => void {
    return this.#live.get(id)?.pauseClock() ?? (() => {});
  }

  /** The transcript as JSON text, up to the last word that was sent. */
  readTranscript(id: string): Iterable<Buffer> {
    const { conversations, transcripts, saver } = this.#options;
    const stored = conversations.find(id);
    if (!stored)
      throw new ServiceFailure(404, "This conversation no longer exists.", { code: "conversation_gone" });
    saver.save();
    return transcripts.read(stored.number);
  }

  /**
   * Starts the agent in the background, since a prompt will probably follow. One at a time, and only for the latest: a
   * user who looks through his conversations needs no agent in each.
   */
  warmUp(id: string): void {
    this.#nextToWarmUp = id;
    this.#warmingUp ??= this.#warmUpLatest().finally(() => {
      this.#warmingUp = undefined;
    });
  }

  async #warmUpLatest(): Promise<void> {
    for (let id = this.#nextToWarmUp; id && !this.#isClosing; id = this.#nextToWarmUp) {
      this.#nextToWarmUp = undefined;
      try {
        await this.get(id).agent.session();
      } catch (error) {
        // Whoever needs the agent is told then.
        this.#options.log.warn({ conversation: id, error }, "agent.warmUpFailed");
      }
      this.#endIdleAgents();
    }
  }

  /** Ends everything that goes on in a conversation that is about to be deleted. */
  async end(id: string): Promise<void> {
    const live = this.#live.get(id);
    if (!live) return;
    await live.close(CANCELLED);
    void live.agent.end();
    this.#live.delete(id);
    live.cutReaders();
  }

  /**
   * Makes a change that agents may have to be started again for. Those that are at work finish their turn first; their
   * ids are the answer.
   */
  async changeEnvironment(change: () => void | Promise<void>): Promise<{ busy: string[] }> {
    await change();
    this.#options.runner.endSpares();
    const busy = new Set<string>();
    for (const [id, live] of this.#live) {
      const stored = this.#options.conversations.find(id);
      if (!live.isRunning) live.agent.endIfOutdated();
      else if (stored && live.agent.isOutdated) busy.add(agentIdOf(stored) ?? "");
    }
    return { busy: [...busy] };
  }

  /** The same for a change without which agents that are starting would go on waiting: these start again at once. */
  async relieveStarting(change: () => void): Promise<void> {
    await this.changeEnvironment(change);
    for (const { agent } of this.#live.values()) agent.startAgainIfOutdated();
  }

  /** Whether its user waits for the first word of an agent that was started for him. */
  keepsWaiting(id: string): boolean {
    return this.#live.get(id)?.agent.keepsWaiting ?? false;
  }

  async close(): Promise<void> {
    this.#isClosing = true;
    clearInterval(this.#tidying);
    await Promise.all([...this.#live.values()].map((live) => live.close(SERVICE_STOPPED)));
  }

  #open({ id, number, status, extra }: StoredConversation): LiveConversation {
    const { conversations, events, folderTrust, log, turns, transcripts, saver, fileHistory } = this.#options;
    const { runner, environmentOf, pluginReminders, onStopped, onFrame, inactivityLimitMs } = this.#options;
    const name = () => conversations.find(id)?.name ?? "";
    return new LiveConversation({
      runner,
      environmentOf,
      inactivityLimitMs,
      store: turns,
      transcripts,
      saver,
      fileHistory,
      log,
      conversation: { id, number },
      initialStatus: status,
      target: () => this.#targetOf(id),
      requireTrust: folderTrust.require,
      onPermittedForGood: () => {
        const stored = conversations.find(id);
        try {
          if (stored) folderTrust.notePermissionForGood(agentIdOf(stored), stored.folder);
        } catch (error) {
          // The user is asked about the file, then.
          log.warn({ conversation: id, error }, "folder.trustNotKept");
        }
      },
      remindersFor: (news) => [
        ...this.#reminders(number, JSON.parse(extra).cronTz, news),
        ...pluginReminders(id),
      ],
      onStopped: () => onStopped(id),
      onFrame: (frame) => onFrame(id, frame),
      onStatus: (present, userText) => {
        events.send("conversation_status_changed", {
          conversationId: id,
          status: present,
          name: name(),
          userText,
        });
        // Scheduled tasks may leave one behind every few seconds.
        this.#endIdleAgents();
      },
      onTitle: (title) => {
        if (conversations.isNamedByUser(number) || name() === title) return;
        conversations.rename(number, title, false);
        events.send("conversation_renamed", { conversationId: id });
      },
    });
  }

  #reminders(
    conversation: number,
    timeZone: string | undefined,
    { isNew, hasForgotten }: AgentNews,
  ): string[] {
    if (!isNew) return [];
    const [_prompt, ...earlier] = this.#options.transcripts.recentTexts(conversation);
    const summary = hasForgotten ? conversationSummary(earlier) : undefined;
    return [timeReminder(new Date(), timeZone), ...(summary ? [summary] : [])];
  }

  #targetOf(id: string): { agent: AgentDescriptor; folder: string } {
    const stored = this.#options.conversations.find(id);
    if (!stored)
      throw new ServiceFailure(404, "This conversation no longer exists.", { code: "conversation_gone" });
    const agent = this.#options.findAgent(agentIdOf(stored));
    if (!agent) throw new ServiceFailure(404, "This agent no longer exists.", { code: "agent_gone" });
    if (!statSync(stored.folder, { throwIfNoEntry: false })?.isDirectory()) {
      throw new ServiceFailure(404, `The folder ${stored.folder} no longer exists.`, {
        code: "folder_gone",
        values: { path: stored.folder },
      });
    }
    return { agent, folder: stored.folder };
  }

  #tidy(): void {
    this.#endIdleAgents();
    for (const [id, live] of this.#live) {
      if (live.isRunning) continue;
      live.forgetFrames();
      if (!live.isInUse) this.#live.delete(id);
    }
  }

  /** The agents used last stay ready, and those that somebody is about to go on with. */
  #endIdleAgents(): void {
    const idle = [...this.#live.values()]
      .filter((live) => live.agent.isOpen && !live.isRunning && !live.isOnScreen)
      .sort((a, b) => b.agent.lastUsedAt - a.agent.lastUsedAt);
    for (const { agent } of idle.slice(AGENTS_ALWAYS_KEPT)) void agent.end();
  }
}

export function agentIdOf({ extra }: Pick<StoredConversation, "extra">): string | undefined {
  return JSON.parse(extra).backend;
}
