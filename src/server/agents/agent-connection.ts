import { setTimeout as pause } from "node:timers/promises";
import * as acp from "@agentclientprotocol/sdk";
import type { HarnessLogger } from "#harness-contract/agents.ts";
import { CodedFailure } from "#harness-contract/failures.ts";
import type { SessionInfo } from "#service-api/conversations.ts";
import type { SessionUpdate } from "#service-api/messages.ts";
import type { AgentProcess, ProcessEnd } from "./agent-process.ts";
import { TOOL_METHODS } from "./client-tools.ts";
import { describeMessage } from "./message-log.ts";
import { type MessageStream, messageStream } from "./message-stream.ts";
import { AgentFailure } from "./port.ts";
import type { ProcessFamily } from "./process-family.ts";
import { SessionSwitchboard } from "./session-switchboard.ts";

/** The agent wants to know who is there before it works. */
export class SignInNeeded extends AgentFailure {}

export interface AgentIdentity {
  id: string;
  name: string;
  /** Whether it may ask us to read and write files and to run commands. Most agents have tools of their own. */
  needsTools: boolean;
  asides?: RegExp | undefined;
  takesCommandsFirst?: boolean | undefined;
  /** Takes the keys that it works with out of what it says. */
  withoutKeys(text: string): string;
}

const PROTOCOL_VERSION = 1;
const GREETING_LIMIT_MS = 60_000;
const LAST_MESSAGES_WAIT_MS = 1000;
const AUTH_REQUIRED = -32000;
const REQUEST_CANCELLED = -32800;

const CLIENT_CAPABILITIES: acp.ClientCapabilities = {
  elicitation: { form: {} },
  _meta: { terminal_output: true, "subagent-transcript": true },
};
const TOOL_CAPABILITIES: acp.ClientCapabilities = {
  fs: { readTextFile: true, writeTextFile: true },
  terminal: true,
};

/** Speaks the agent protocol with one process. Nothing that the agent sends can harm anyone but itself. */
export class AgentConnection {
  readonly agent: AgentIdentity;
  /** Settles when the process has gone and its last messages are dealt with. */
  readonly exited: Promise<ProcessEnd>;
  readonly sessions = new SessionSwitchboard();
  /** What a user waits for. Whatever else is wanted of the agent comes behind it. */
  urgent: Promise<unknown> = Promise.resolve();
  /** Told of any sign of life. */
  onActivity = () => {};
  readonly #process: AgentProcess;
  readonly #stream: MessageStream;
  readonly #connection: acp.ClientConnection;
  readonly #log: HarnessLogger;
  #greeting: acp.InitializeResponse | undefined;
  #greeted: Promise<void> | undefined;
  readonly #offers = new Map<string, Promise<SessionInfo>>();

  constructor(agent: AgentIdentity, process: AgentProcess, log: HarnessLogger) {
    this.agent = agent;
    this.#process = process;
    this.#log = log;
    const logMessage = (event: string, message: acp.AnyMessage) => {
      if (isTrafficLogged())
        log.info({ agent: agent.id, message: describeMessage(message, agent.withoutKeys) }, event);
    };
    this.#stream = messageStream(process.input, process.output, {
      onSent: (message) => logMessage("agent.sent", message),
      onReceived: (message) => {
        logMessage("agent.received", message);
        this.onActivity();
        return this.#takeUpdate(message);
      },
      onSkipped: (bytes) => log.warn({ agent: agent.id, bytes }, "agent.lineSkipped"),
    });
    this.#connection = this.#connect();
    this.exited = this.#awaitExit();
  }

  /** The variables that the agent was started with. */
  get env(): NodeJS.ProcessEnv {
    return this.#process.env;
  }

  get family(): ProcessFamily {
    return this.#process.family;
  }

  get capabilities(): acp.AgentCapabilities {
    return this.#greeting?.agentCapabilities ?? {};
  }

  get signInMethods(): Record<string, unknown>[] {
    return (this.#greeting?.authMethods ?? []) as Record<string, unknown>[];
  }

  /** Says who we are, once, and learns what the agent can do. */
  greet(version: string): Promise<void> {
    this.#greeted ??= this.#greet(version);
    return this.#greeted;
  }

  async #greet(version: string): Promise<void> {
    this.#greeting = await this.request<acp.InitializeResponse>(
      "initialize",
      {
        protocolVersion: PROTOCOL_VERSION,
        clientInfo: { name: "zodivu", title: "Zodivu", version },
        clientCapabilities: { ...CLIENT_CAPABILITIES, ...(this.agent.needsTools && TOOL_CAPABILITIES) },
      },
      GREETING_LIMIT_MS,
    );
    if (this.#greeting?.protocolVersion !== PROTOCOL_VERSION) {
      throw new AgentFailure(`${this.agent.name} speaks another version of the agent protocol.`, {
        code: "agent_protocol",
        values: { agent: this.agent.name },
      });
    }
  }

  /** What a new session in the folder offers. The same agent is asked only once. */
  learnOffer(folder: string, ask: () => Promise<SessionInfo>): Promise<SessionInfo> {
    const offer = this.#offers.get(folder) ?? ask();
    this.#offers.set(folder, offer);
    offer.catch(() => this.#offers.delete(folder));
    return offer;
  }

  /** Fails with the agent's own words, or with its last ones when it has gone. */
  async request<Answer>(method: string, params: unknown, limitMs?: number): Promise<Answer> {
    const limit = limitMs
      ? { cancellationSignal: AbortSignal.timeout(limitMs), stopWaitingOnCancel: true }
      : {};
    try {
      return await this.#connection.agent.request<Answer>(method, params, limit);
    } catch (error) {
      if (!(error instanceof acp.RequestError)) throw await this.#goneError();
      const text = this.agent.withoutKeys(failureText(error));
      if (error.code === AUTH_REQUIRED) throw new SignInNeeded(text);
      if (error.code !== REQUEST_CANCELLED || !limitMs) throw new AgentFailure(text);
      const seconds = limitMs / 1000;
      throw new AgentFailure(`${this.agent.name} did not answer within ${seconds} seconds.`, {
        code: "agent_no_answer",
        values: { agent: this.agent.name, seconds },
      });
    }
  }

  notify(method: string, params: unknown): void {
    this.#connection.agent.notify(method, params).catch(() => {
      // It has gone, and whoever holds the connection is told of that.
    });
  }

  hold(held: boolean): void {
    this.#stream.hold(held);
  }

  end(): Promise<void> {
    this.#stream.hold(false);
    return this.#process.end();
  }

  /** Updates don't go through the library: it would drop those of a kind that it doesn't know. */
  #takeUpdate(message: acp.AnyMessage): boolean {
    if (!("method" in message) || message.method !== "session/update") return false;
    const { sessionId, update } = (message.params ?? {}) as { sessionId?: unknown; update?: unknown };
    try {
      if (isUpdate(update)) this.sessions.tell(sessionId, this.#withoutKeys(update));
    } catch (error) {
      this.#log.error({ agent: this.agent.id, error }, "agent.updateFailed");
    }
    return true;
  }

  #withoutKeys(update: SessionUpdate): SessionUpdate {
    const { text } = Object(update.content) as { text?: unknown };
    if (update.sessionUpdate !== "agent_message_chunk" || typeof text !== "string") return update;
    return { ...update, content: { ...Object(update.content), text: this.agent.withoutKeys(text) } };
  }

  /** Requests are taken as they are, with all that agents add to them. */
  #connect(): acp.ClientConnection {
    const client = acp
      .client()
      .onRequest("session/request_permission", record, ({ params }) =>
        this.sessions.listenerOf(params.sessionId).onPermission(params),
      )
      .onRequest("elicitation/create", record, ({ params }) =>
        this.sessions.listenerOf(params.sessionId).onElicitation(params),
      );
    for (const method of this.agent.needsTools ? TOOL_METHODS : []) {
      client.onRequest(method as string, record, ({ params }) =>
        this.sessions.listenerOf(params.sessionId).onTool(method, params),
      );
    }
    return client.connect(this.#stream);
  }

  async #awaitExit(): Promise<ProcessEnd> {
    const { stderr, ...result } = await this.#process.exited;
    const end = { ...result, stderr: this.agent.withoutKeys(stderr) };
    await Promise.race([this.#connection.closed, pause(LAST_MESSAGES_WAIT_MS)]);
    this.#connection.close();
    this.sessions.clear();
    this.#log.info({ agent: this.agent.id, ...end }, "agent.exited");
    return end;
  }

  async #goneError(): Promise<Error> {
    // It may have closed its output and live on, but nothing can be said to it any more.
    void this.end();
    const words = (await this.exited).stderr.trim();
    const { name: agent } = this.agent;
    return new CodedFailure(`${agent} has ended unexpectedly.${words && ` Its last words:\n${words}`}`, {
      code: words ? "named_agent_ended_saying" : "named_agent_ended",
      values: { agent, words },
    });
  }
}

/** What the model provider said often stands behind a general message, or only among the details. */
function failureText({ message, data }: acp.RequestError): string {
  const said = message.replace(/^Internal error(: )?/, "");
  const { details, message: cause } = Object(data) as { details?: unknown; message?: unknown };
  const words = [said, data, details, cause].find((text) => typeof text === "string" && text !== "");
  return typeof words === "string" ? words : message;
}

function record(params: unknown): Record<string, unknown> {
  if (params === null || typeof params !== "object") throw acp.RequestError.invalidParams();
  return params as Record<string, unknown>;
}

function isUpdate(update: unknown): update is SessionUpdate {
  return typeof (update as SessionUpdate | null | undefined)?.sessionUpdate === "string";
}

function isTrafficLogged(): boolean {
  return ["1", "true", "log"].includes(process.env.ACP_DEBUG ?? "");
}
