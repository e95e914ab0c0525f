/*
 * Joins a client of the agent protocol to one Pi session. Prompts, steering and cancelling go in
 * through the public methods, and what Pi does comes back as "session/update" notifications. The
 * main session's events arrive by subscription; plans, permission questions and the events of
 * sub-agents arrive by the bus that Pi was opened with. All notifications pass through #send,
 * which leaves its promise in #sent for Pi's agent and the answers to prompts to wait for.
 * #isCancelled carries a cancel across the awaits of a running prompt.
 */
import {
  type AgentContext,
  type AvailableCommand,
  type ContentBlock,
  type PromptResponse,
  RequestError,
  type SessionConfigOption,
  type SessionUpdate,
  type StopReason,
} from "@agentclientprotocol/sdk";
import type { AgentSession, EventBusController } from "@earendil-works/pi-coding-agent";
import { listen, type PiTalk } from "../pi-talk.ts";
import { openPi, type PiRequest } from "./open-pi.ts";
import { PermissionDesk } from "./permission-desk.ts";
import { loadPi } from "./pi.ts";
import { readPrompt } from "./prompt.ts";
import { SessionNews } from "./session-news.ts";
import { chooseOption, sessionOptions } from "./session-options.ts";
import { SessionReporter } from "./session-reporter.ts";

/**
 * "/compact keep the names" gives "keep the names", a bare "/compact" gives undefined, and
 * "/compaction" doesn't match. With the s flag the instructions may run over several lines.
 */
const COMPACT = /^\/compact(?:\s+(.*))?$/s;
/**
 * Reasons that are missing here become "end_turn"; an "error" is thrown before anything is looked
 * up.
 */
const STOP_REASONS: Record<string, StopReason> = { length: "max_tokens", aborted: "cancelled" };

/** One session of the agent protocol and the session of Pi behind it. */
export class PiSession {
  readonly #pi: AgentSession;
  readonly #client: AgentContext;
  readonly #desk: PermissionDesk;
  readonly #news: SessionNews;
  readonly #reporter: SessionReporter;
  /** By their sessions' ids. */
  readonly #subAgents = new Map<string, { name: string; reporter: SessionReporter }>();
  /** Settles when everything said so far is on its way. */
  #sent: Promise<unknown> = Promise.resolve();
  /**
   * Set by cancel and reset by the next accepted prompt, so a cancel between two prompts doesn't
   * stop the later one.
   */
  #isCancelled = false;

  static async open(request: PiRequest, client: AgentContext): Promise<PiSession> {
    // Pi and this session must hold the same bus, or questions and plans from the extensions would
    // not get here.
    const bus = (await loadPi()).createEventBus();
    const session = new PiSession(await openPi(request, bus), client, bus);
    // The constructor has set up its listeners by now, so what extensions say while they are bound
    // is heard.
    await session.#pi.bindExtensions({
      onError: ({ extensionPath, error }) => console.error(`Extension ${extensionPath}: ${error}`),
    });
    return session;
  }

  private constructor(pi: AgentSession, client: AgentContext, bus: EventBusController) {
    const send = (update: SessionUpdate) => this.#send(update);
    this.#pi = pi;
    this.#client = client;
    this.#news = new SessionNews(send);
    this.#reporter = new SessionReporter(send, pi.sessionManager.getCwd());
    this.#desk = new PermissionDesk((request) =>
      client.request("session/request_permission", { sessionId: this.id, ...request }),
    );
    listen(bus, "permission", (question) => this.#askPermission(question));
    listen(bus, "subAgent", (event) => this.#reportSubAgent(event));
    listen(bus, "plan", ({ entries }) =>
      send({
        sessionUpdate: "plan",
        entries: entries.map((entry) => ({ ...entry, priority: "medium" as const })),
      }),
    );
    pi.subscribe((event) => {
      // The user may change his mind while Pi still prepares its work, and then there is nothing to abort yet.
      if (event.type === "agent_start" && this.#isCancelled) pi.agent.abort();
      this.#reporter.report(event);
      this.#news.report(event);
      if (event.type === "turn_end" || event.type === "compaction_end") this.#news.reportUsage(pi);
    });
    // Pi waits for this one: what the reader doesn't take must not pile up here.
    pi.agent.subscribe(() => this.#sent.then(() => {}));
  }

  get id(): string {
    return this.#pi.sessionId;
  }

  options(): Promise<SessionConfigOption[]> {
    return sessionOptions(this.#pi, this.#desk);
  }

  /**
   * The options are read anew after the choice, so the answer also shows what else changed with
   * it.
   */
  async choose(id: string, value: unknown): Promise<SessionConfigOption[]> {
    await chooseOption(this.#pi, this.#desk, id, value);
    return this.options();
  }

  /** Only those that work without a terminal. */
  announceCommands(): void {
    // "compact" is carried out by prompt in this class; the templates and skills go to Pi as
    // ordinary text.
    const commands: AvailableCommand[] = [
      { name: "compact", description: "Summarise the conversation to make room for more" },
      ...this.#pi.promptTemplates.map(({ name, description }) => ({ name, description })),
      ...this.#pi.resourceLoader
        .getSkills()
        .skills.map(({ name, description }) => ({ name: `skill:${name}`, description })),
    ];
    this.#send({ sessionUpdate: "available_commands_update", availableCommands: commands });
  }

  async prompt(blocks: ContentBlock[]): Promise<PromptResponse> {
    // Checked before the flag is reset: a prompt refused here must not undo the cancel of the one
    // still running.
    if (!this.#pi.isIdle) throw RequestError.invalidRequest(undefined, "Pi is still working.");
    this.#isCancelled = false;
    const { text, reminders, images } = readPrompt(blocks);
    const compaction = COMPACT.exec(text);
    if (compaction) return this.#compact(compaction[1]);
    if ((await this.#pi.modelRuntime.getAvailable()).length === 0) {
      throw RequestError.internalError(undefined, "There is no model. Set one up in the settings.");
    }
    for (const content of reminders) {
      const reminder = { customType: "reminder", content, display: false };
      // Queued for the turn that the prompt below starts, so the reminders have to be handed over
      // first.
      await this.#pi.sendCustomMessage(reminder, { deliverAs: "nextTurn" });
    }
    // Kept to be compared by identity: if the last answer is still this object afterwards, the
    // model has said nothing new.
    const earlier = this.#lastAnswer;
    // A cancel may have come during the awaits above, and then Pi never gets the text.
    if (!this.#isCancelled) await this.#pi.prompt(text, { images });
    // The client should have the updates before the response that ends the turn.
    await this.#sent;
    // Comes before the look at the answer, so that an abort is not reported as a failure of the
    // model.
    if (this.#isCancelled) return { stopReason: "cancelled" };
    const answer = this.#lastAnswer;
    // Some commands are carried out without the model.
    if (!answer || answer === earlier) return { stopReason: "end_turn" };
    if (answer.stopReason === "error") {
      throw RequestError.internalError(undefined, failureText(answer.errorMessage));
    }
    return { stopReason: STOP_REASONS[answer.stopReason] ?? "end_turn" };
  }

  /** Says something to Pi while it works; it hears it before its next step. */
  async steer(blocks: ContentBlock[]): Promise<void> {
    if (!this.#pi.isStreaming) throw RequestError.invalidRequest(undefined, "Pi is not working on anything.");
    const { text, images } = readPrompt(blocks);
    await this.#pi.steer(text, images);
  }

  async cancel(): Promise<void> {
    // Set before anything is awaited, so that a prompt still in preparation sees it, as does the
    // "agent_start" handler.
    this.#isCancelled = true;
    // Pi would go on with them.
    this.#pi.clearQueue();
    await this.#pi.abort();
  }

  /** Tells everything that was said again. */
  repeat(): void {
    // Tool results are passed over, and so are blocks without a text field, such as images.
    for (const message of this.#pi.messages) {
      if (message.role !== "user" && message.role !== "assistant") continue;
      const sessionUpdate = message.role === "user" ? "user_message_chunk" : "agent_message_chunk";
      const blocks =
        typeof message.content === "string" ? [{ type: "text", text: message.content }] : message.content;
      for (const block of blocks) {
        if ("text" in block) this.#send({ sessionUpdate, content: { type: "text", text: block.text } });
      }
    }
  }

  async close(): Promise<void> {
    // Work stops first, then the extensions hear of the end while the session still exists, and
    // disposing comes last.
    await this.cancel();
    await this.#pi.extensionRunner.emit({ type: "session_shutdown", reason: "quit" });
    this.#pi.dispose();
  }

  async #compact(instructions: string | undefined): Promise<PromptResponse> {
    // How it went stands in the transcript.
    await this.#pi.compact(instructions).catch(() => {});
    await this.#sent;
    return { stopReason: this.#isCancelled ? "cancelled" : "end_turn" };
  }

  get #lastAnswer() {
    return this.#pi.messages.findLast((message) => message.role === "assistant");
  }

  #askPermission({ sessionId, toolCallId, scope, answer }: PiTalk["permission"]): void {
    // The session's id tells whose question it is. A sub-agent's tool call is known to its own
    // reporter, and its name goes along to the desk.
    const subAgent = this.#subAgents.get(sessionId);
    const toolCall = (subAgent?.reporter ?? this.#reporter).call(toolCallId);
    // The question stays unanswered then, which the asking extension takes as a no.
    if (!toolCall) return;
    answer(this.#desk.isAllowed({ toolCall, scope, ...(subAgent && { requester: subAgent.name }) }));
  }

  #reportSubAgent({ sessionId, name, toolCallId, event }: PiTalk["subAgent"]): void {
    // The first event of a sub-agent creates its entry. Its reporter gets the id of the tool call
    // that started it, which ties its updates to that call.
    let subAgent = this.#subAgents.get(sessionId);
    if (!subAgent) {
      const send = (update: SessionUpdate) => this.#send(update);
      subAgent = { name, reporter: new SessionReporter(send, this.#pi.sessionManager.getCwd(), toolCallId) };
      this.#subAgents.set(sessionId, subAgent);
    }
    subAgent.reporter.report(event);
    // Removed after the report, so the last event still goes through the same reporter.
    if (event.type === "agent_settled") this.#subAgents.delete(sessionId);
  }

  #send(update: SessionUpdate): void {
    // A client that has gone ends the whole process.
    this.#sent = this.#client.notify("session/update", { sessionId: this.id, update }).catch(() => {});
  }
}

/** The provider's own words first; whoever reads the status finds it behind them. */
function failureText(said = "The model gave no answer."): string {
  // '429 {"error":{"message":"Slow down"}}' becomes 'Slow down (429 {"error":{"message":"Slow
  // down"}})'. Without a brace, indexOf gives -1 and slice leaves the last character, which holds
  // no error message, so the text comes back unchanged.
  try {
    const { error } = JSON.parse(said.slice(said.indexOf("{")));
    return typeof error?.message === "string" ? `${error.message} (${said})` : said;
  } catch {
    return said;
  }
}
