/*
 * Drives one agent session over a connection that other sessions may share. Opening resumes or
 * creates the session, signs in where needed and registers a listener under the session's id. From
 * then on prompts, steering and option changes go out as requests, while updates, questions and
 * tool calls come back through that listener. An update goes to the offer first, and what the
 * offer doesn't claim goes on to the caller's events. The abort controller of the latest prompt is
 * shared: it decides how a failed prompt is reported and whether the agent's questions still reach
 * anybody.
 */
import { setTimeout as pause } from "node:timers/promises";
import type * as acp from "@agentclientprotocol/sdk";
import type { ConfigOption, SessionInfo } from "#service-api/conversations.ts";
import type { PromptResponse } from "#service-api/events.ts";
import type { PermissionOption, PermissionToolCall, SessionUpdate } from "#service-api/messages.ts";
import { signInNotice } from "#transcript/harness-notice.ts";
import { type AgentConnection, SignInNeeded } from "./agent-connection.ts";
import { ClientTools } from "./client-tools.ts";
import { AgentFailure, type AgentSession, type AgentSessionEvents, type ToolServer } from "./port.ts";
import { type Prompt, promptBlocks } from "./prompt-blocks.ts";
import { SessionOffer } from "./session-offer.ts";
import type { SessionListener } from "./session-switchboard.ts";
import { openSignedIn, type SignInHelp, signInFailure } from "./sign-in.ts";
import { ToolInputs } from "./tool-inputs.ts";

export interface SessionRequest extends Pick<SignInHelp, "mayAskUser"> {
  cwd: string;
  resume?: string;
  servers: ToolServer[];
  meta: Record<string, unknown> | undefined;
}

interface Opened {
  id: string;
  resumed: boolean;
  answer: Record<string, unknown>;
}

/** Tool servers are started by some agents before they answer. */
const OPENING_LIMIT_MS = 120_000;
const STEERING_LIMIT_MS = 10_000;
/** In this mode agents ask before they change anything. */
const ASKING_MODE = "default";
/**
 * Counted in UTF-16 units from the end, as slice does.
 */
const KEPT_ANSWER = 2000;

export class ProtocolSession implements AgentSession {
  readonly id: string;
  readonly resumed: boolean;
  readonly exited: AgentSession["exited"];
  readonly #connection: AgentConnection;
  readonly #events: AgentSessionEvents;
  readonly #offer: SessionOffer;
  readonly #tools: ClientTools;
  readonly #toolInputs = new ToolInputs();
  /** Aborted when the running prompt is cancelled. */
  #cancelling = new AbortController();
  /** The end of what the agent has answered to the running prompt. */
  #lastWords = "";

  static async open(
    connection: AgentConnection,
    request: SessionRequest,
    events: AgentSessionEvents,
  ): Promise<ProtocolSession> {
    // This has to come before the first request: updates for an id without a listener are only set
    // aside while an opening is counted.
    const endOpening = connection.sessions.beginOpening();
    try {
      const opened = await openOrResume(connection, {
        ...request,
        // The session has no listener yet, so the notice goes straight to the caller's events.
        onSignIn: (isWaiting) => events.onUpdate(signInNotice(isWaiting)),
      });
      const session = new ProtocolSession(connection, opened, request.cwd, events);
      const early = connection.sessions.add(session.id, session.#listener());
      // Only what concerns the offer is used here. No onInfo is raised for it, as info() already
      // includes it when open resolves.
      for (const update of early) session.#offer.take(update);
      // A resumed session keeps the mode it comes back with. For a new one this is awaited, so the
      // caller gets no session to prompt before the mode is set.
      if (!opened.resumed) await session.#beginAsking();
      return session;
    } finally {
      // Runs after a failure too; otherwise the count of openings would never return to zero and
      // updates set aside would pile up.
      endOpening();
    }
  }

  private constructor(
    connection: AgentConnection,
    { id, resumed, answer }: Opened,
    folder: string,
    events: AgentSessionEvents,
  ) {
    this.id = id;
    this.resumed = resumed;
    this.exited = connection.exited;
    this.#connection = connection;
    this.#events = events;
    this.#offer = new SessionOffer(answer);
    this.#tools = new ClientTools({
      ...events,
      folder,
      env: connection.env,
      family: connection.family,
      // The controller is looked up when a tool asks, not when the session is built, so the
      // question follows the prompt of that moment. After a cancel the tool gets undefined instead
      // of an option id.
      askPermission: async (request) =>
        (await this.#unlessCancelled(() => events.onPermission(request)))?.optionId,
    });
  }

  info(): SessionInfo {
    return this.#offer.info;
  }

  /** Not every agent has commands, so nobody waits for them for long. */
  async commandsKnownWithin(limitMs: number): Promise<void> {
    // Resolves either way, without saying which came first. Once commands have been named, later
    // calls return at once. The unreferenced timer doesn't keep the process alive.
    await Promise.race([this.#offer.commandsKnown, pause(limitMs, undefined, { ref: false })]);
  }

  async prompt(prompt: Prompt): Promise<PromptResponse> {
    // An aborted signal can't be reset, so each prompt needs a new controller. It is made before
    // the blocks are built, so that a cancel during that wait is noticed below.
    this.#cancelling = new AbortController();
    this.#lastWords = "";
    const blocks = await this.#blocksOf(prompt);
    // Cancelled before anything was sent; a request made now would start work that the user has
    // already stopped.
    if (this.#cancelling.signal.aborted) return { stopReason: "cancelled" };
    try {
      const answer = await this.#connection.request<Partial<acp.PromptResponse> | null>("session/prompt", {
        sessionId: this.id,
        prompt: blocks,
      });
      return { stopReason: typeof answer?.stopReason === "string" ? answer.stopReason : "end_turn" };
    } catch (error) {
      // After a cancel, a failure from the agent counts as the expected end. Errors of other kinds
      // still get through.
      if (error instanceof AgentFailure && this.#cancelling.signal.aborted)
        return { stopReason: "cancelled" };
      // A refused key shows as a missing sign-in, while what the provider said stands in the answer.
      if (!(error instanceof SignInNeeded)) throw error;
      throw this.#lastWords ? new AgentFailure(this.#lastWords) : signInFailure(this.#connection);
    }
  }

  /**
   * Adds words to the prompt that is running. Neither the controller nor the last words are reset,
   * because both still belong to that prompt.
   */
  async steer(words: Omit<Prompt, "reminders">): Promise<void> {
    const method = steerMethod(this.#connection.capabilities);
    if (!method)
      throw new AgentFailure(`${this.#connection.agent.name} can't be spoken to while it works.`, {
        code: "agent_not_steered",
        values: { agent: this.#connection.agent.name },
      });
    const prompt = await this.#blocksOf({ ...words, reminders: [] });
    await this.#connection.request(method, { sessionId: this.id, prompt }, STEERING_LIMIT_MS);
  }

  #blocksOf(prompt: Prompt): Promise<acp.ContentBlock[]> {
    const { capabilities, agent } = this.#connection;
    return promptBlocks(prompt, {
      takesImages: capabilities.promptCapabilities?.image === true,
      takesCommandsFirst: agent.takesCommandsFirst === true,
    });
  }

  cancel(): void {
    // Aborting first releases open questions as cancelled. The notification has no answer;
    // prompt() returns when the agent settles its own request.
    this.#cancelling.abort();
    this.#connection.notify("session/cancel", { sessionId: this.id });
  }

  async setConfigOption(configId: string, value: string): Promise<ConfigOption[]> {
    if (this.#offer.hasOnlyModes) {
      await this.#connection.request("session/set_mode", { sessionId: this.id, modeId: value });
      // Recorded only after the request has succeeded, so a refusal leaves the old choice
      // standing.
      this.#offer.choose(configId, value);
    } else {
      const answer = await this.#connection.request<{ configOptions?: unknown } | null>(
        "session/set_config_option",
        { sessionId: this.id, configId, value },
      );
      // A full list from the agent replaces the old one, which also catches options that changed
      // along with this one. Without a list, just the chosen value is updated.
      if (answer?.configOptions) this.#offer.setOptions(answer.configOptions);
      else this.#offer.choose(configId, value);
    }
    return this.#offer.info.configOptions;
  }

  hold(held: boolean): void {
    this.#connection.hold(held);
  }

  end(): Promise<void> {
    return this.#connection.end();
  }

  /** Ends the session alone; the agent stays. */
  close(): void {
    // The id stays registered with a listener that ignores everything. If it were deleted, late
    // updates would fall through to the latest other session.
    this.#connection.sessions.remove(this.id);
    if (!this.#connection.capabilities.sessionCapabilities?.close) return;
    // Should it fail, the session just stays unused.
    this.#connection.request("session/close", { sessionId: this.id }).catch(() => {});
  }

  /** Some agents begin in a mode that runs commands unasked. */
  async #beginAsking(): Promise<void> {
    // Does nothing when there is no mode option, when the asking mode isn't among its values, or
    // when it is already the current one.
    const mode = this.#offer.mode;
    const isOffered = mode?.options.some(({ value }) => value === ASKING_MODE);
    if (mode && isOffered && mode.currentValue !== ASKING_MODE)
      await this.setConfigOption(mode.id, ASKING_MODE);
  }

  #listener(): SessionListener {
    return {
      onUpdate: (update) => this.#takeUpdate(update),
      onPermission: async ({ toolCall, options }) => {
        // A question with an empty input waits here up to a second for the real one, which arrives
        // through #takeUpdate.
        const wanted = await this.#toolInputs.complete(toolCall as PermissionToolCall | undefined);
        const answer = await this.#unlessCancelled(() =>
          this.#events.onPermission({
            ...(wanted && { toolCall: wanted }),
            options: (Array.isArray(options) ? options : []) as PermissionOption[],
          }),
        );
        const optionId = answer?.optionId;
        return {
          outcome: optionId === undefined ? { outcome: "cancelled" } : { outcome: "selected", optionId },
        };
      },
      onElicitation: async ({ mode, message, requestedSchema }) => {
        // Only forms are passed on; a request that names no mode counts as a form.
        if (mode !== undefined && mode !== "form") return { action: "cancel" };
        const answer = await this.#unlessCancelled(() =>
          this.#events.onElicitation({
            message: String(message ?? ""),
            requestedSchema: (requestedSchema ?? {}) as Record<string, unknown>,
          }),
        );
        return (answer ?? { action: "cancel" }) as acp.CreateElicitationResponse;
      },
      onTool: (method, request) => this.#tools.answer(method, request),
    };
  }

  #takeUpdate(update: SessionUpdate): void {
    if (this.#offer.take(update)) {
      this.#events.onInfo(this.#offer.info);
      return;
    }
    if (update.sessionUpdate === "session_info_update" && typeof update.title === "string") {
      this.#events.onTitle(update.title);
    }
    if (update.sessionUpdate === "agent_message_chunk") {
      const text = (update.content as { text?: unknown } | undefined)?.text;
      if (typeof text === "string") {
        // Text that matches is dropped entirely: it is neither kept as last words nor passed to
        // the events.
        if (this.#connection.agent.asides?.test(text)) return;
        // With 1990 characters kept and 30 new ones, the first 20 fall away and 2000 remain.
        this.#lastWords = (this.#lastWords + text).slice(-KEPT_ANSWER);
      }
    }
    this.#events.onUpdate(update);
    this.#toolInputs.take(update);
    this.#tools.watch(update);
  }

  /** Agents may still ask when they have been told to stop; nobody wants to be bothered with that. */
  async #unlessCancelled<T>(ask: () => Promise<T>): Promise<T | undefined> {
    // Taken once, so a question stays tied to the prompt under which it was asked, even if another
    // prompt begins meanwhile.
    const { signal } = this.#cancelling;
    if (signal.aborted) return undefined;
    const cancelled = new Promise<undefined>((resolve) => {
      signal.addEventListener("abort", () => resolve(undefined), { once: true });
    });
    // A cancel doesn't stop the question itself; its late answer is just ignored. Without a cancel
    // the second promise never settles, so the answer alone decides.
    return Promise.race([ask(), cancelled]);
  }
}

async function openOrResume(
  connection: AgentConnection,
  request: SessionRequest & SignInHelp,
): Promise<Opened> {
  const { cwd, servers, meta, resume } = request;
  const params = { cwd, mcpServers: servers, ...(meta && { _meta: meta }) };
  const ask = (method: string, more: object = {}) =>
    connection.request<Record<string, unknown>>(method, { ...params, ...more }, OPENING_LIMIT_MS);
  // The callback may run again after signing in, so resuming is then tried anew before a new
  // session is made.
  return openSignedIn(connection, request, async () => {
    const resumeBy = resume && resumeMethod(connection.capabilities);
    if (resumeBy) {
      try {
        // An empty answer becomes an empty object, which gives an offer without options.
        return { id: resume, resumed: true, answer: (await ask(resumeBy, { sessionId: resume })) ?? {} };
      } catch (error) {
        // It has lost the session; a new one is told what was said.
        if (!(error instanceof AgentFailure) || error instanceof SignInNeeded) throw error;
      }
    }
    const answer = await ask("session/new");
    return { id: String(answer.sessionId), resumed: false, answer };
  });
}

/** The protocol has no method for it; the adapter that has one names it. */
function steerMethod({ _meta }: acp.AgentCapabilities): string | undefined {
  const method = (_meta?.piAcp as { steer?: unknown } | undefined)?.steer;
  return typeof method === "string" ? method : undefined;
}

/**
 * Resuming is preferred to loading where an agent can do both. With neither, undefined leads to a
 * new session.
 */
function resumeMethod({ sessionCapabilities, loadSession }: acp.AgentCapabilities): string | undefined {
  return sessionCapabilities?.resume ? "session/resume" : loadSession ? "session/load" : undefined;
}
