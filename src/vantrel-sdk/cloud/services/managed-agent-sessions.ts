/*
 * Holds conversations with an agent by sending requests to the runner of its instance, which the
 * instances service looks up. A turn waits for the instance, opens or reads a session, posts the
 * message as an event and then rereads the session's events until one marks the end. Terminal
 * status and assistant text are both derived from that event list, narrowed to the turn when its
 * id is known. Event limits shorten what callers receive, not what is searched.
 */
import type { RequestInit } from "undici";
import { jsonRequest } from "../../calls/agent-runner.ts";
import { compactRecord, type Given, listItems, named, snake } from "../../calls/body.ts";
import { askAside, byPart } from "../../calls/side-queries.ts";
import { type WaitOptions, waitUntil } from "../../calls/waiting.ts";
import type { Wire } from "../../core/values.ts";
import type { VantrelContext } from "../context.ts";
import type { CloudExecutor } from "../executor.ts";
import { CloudService } from "../service.ts";
import { type CloudManagedAgentInstancesService, sessionPath } from "./managed-agent-instances.ts";

/**
 * The captured word becomes the reported status: "session.status_idle" gives "idle", the normal
 * end of a turn. A type such as "session.status_running" doesn't match, so waiting goes on.
 */
const TERMINAL = /^session\.status_(idle|failed|cancelled)$/;
/**
 * Either type counts as the agent's reply; `assistantTextFrom` ignores other events.
 */
const ANSWERS = ["agent.message", "assistant.message"];
/**
 * Options sent beside `events` when a message is posted.
 */
const SUBMISSION = snake("maxTurnRequests", "continueLatest", "resumeRuntimeSessionId", "fork", "metadata");

interface RunOptions extends Given<typeof SUBMISSION>, WaitOptions {
  instanceId: string;
  message: string;
  /** Goes on in this session; absent, a new one is made from `session`. */
  sessionId?: string;
  /**
   * Ignored when `sessionId` is given.
   */
  session?: Wire;
  /**
   * Only an explicit false skips the wait; left out, the turn is awaited.
   */
  waitForCompletion?: boolean;
  /**
   * Shortens the returned `events` alone; status and text are still taken from the full list.
   */
  eventLimit?: number;
}

interface SessionAddress {
  instanceId: string;
  sessionId: string;
}

/** Conversations with a managed agent. They live in the program behind its instance, not on the platform. */
export class CloudManagedAgentSessionsService extends CloudService {
  readonly instances: CloudManagedAgentInstancesService;

  constructor(
    executor: CloudExecutor,
    context: VantrelContext,
    instances: CloudManagedAgentInstancesService,
  ) {
    super(executor, context);
    this.instances = instances;
  }

  async list({ instanceId, limit }: { instanceId: string; limit?: number }): Promise<Wire[]> {
    const answer = await this.runnerRequest(instanceId, "api/v1/sessions");
    // Takes sessions from the front of the list, whereas event limits keep the end.
    return listItems(answer, ["sessions"]).slice(0, boundedLimit(limit));
  }

  /** One turn. That it failed or was cancelled is a result like any other. */
  async run(options: RunOptions) {
    const { instanceId, message, eventLimit } = options;
    // The same time limits are passed again to the wait for the turn, so the two waits don't share
    // one budget and `run` can take longer than a single timeout.
    await this.instances.waitReady(instanceId, {
      timeoutMilliseconds: options.timeoutMilliseconds,
      pollIntervalMilliseconds: options.pollIntervalMilliseconds,
    });
    // An existing session is read before anything is posted, so a failing read stops the turn
    // before the message is sent.
    const session = options.sessionId
      ? await this.get(instanceId, options.sessionId)
      : await this.create(instanceId, options.session ?? {});
    // The id in the runner's answer comes first; the caller's id is the fallback when the answer
    // carries none.
    const sessionId = String(session.session_id ?? options.sessionId ?? "");
    const said = { type: "user.message", content: [{ type: "text", text: message }] };
    const submission = (await this.runnerRequest(
      instanceId,
      `${sessionPath(sessionId)}/events`,
      jsonRequest("POST", { events: [said], ...named(SUBMISSION, options) }),
    )) as Wire;
    // Ties the events to this message. Without a string id the later steps consider the events of
    // the whole session.
    const turnId = typeof submission.turn_id === "string" ? submission.turn_id : undefined;
    // Without waiting, the events are read once, right after posting, so the turn's end and reply
    // may not be among them yet.
    const events =
      options.waitForCompletion === false
        ? await this.#allEvents(instanceId, sessionId)
        : await this.#untilTurnEnds(instanceId, sessionId, turnId, options);
    const terminalStatus = terminalStatusFrom(events, turnId);
    // The session is read again because the turn may have changed it. `terminalStatus` is left out
    // altogether, not set to undefined, when no end was found.
    return {
      session: await this.get(instanceId, sessionId),
      submission,
      events: events.slice(-boundedLimit(eventLimit)),
      assistantText: assistantTextFrom(events, turnId),
      ...(terminalStatus && { terminalStatus }),
    };
  }

  async inspect({
    instanceId,
    sessionId,
    eventLimit,
    includeTools = true,
    includeAgentEvents = false,
  }: SessionAddress & { eventLimit?: number; includeTools?: boolean; includeAgentEvents?: boolean }) {
    // Read first and unguarded: if the session can't be read the call rejects, while errors in the
    // queries below end up in `partialErrors`.
    const detail = await this.get(instanceId, sessionId);
    const path = sessionPath(sessionId);
    const { answers, failures } = await askAside({
      events: () => this.listEvents(instanceId, sessionId, eventLimit),
      tools: includeTools ? () => this.runnerRequest(instanceId, `${path}/tools`) : undefined,
      agentEvents: includeAgentEvents
        ? async () =>
            listItems(await this.runnerRequest(instanceId, `${path}/agent-events`)).slice(
              -boundedLimit(eventLimit),
            )
        : undefined,
    });
    return { detail, partialErrors: byPart(failures), ...answers };
  }

  async cancel({ instanceId, sessionId, reason }: SessionAddress & { reason?: string }): Promise<unknown> {
    const request = jsonRequest("POST", compactRecord({ reason }));
    return this.runnerRequest(instanceId, `${sessionPath(sessionId)}/cancel`, request);
  }

  async delete({ instanceId, sessionId }: SessionAddress): Promise<unknown> {
    return this.runnerRequest(instanceId, sessionPath(sessionId), { method: "DELETE" });
  }

  async create(instanceId: string, session: Wire): Promise<Wire> {
    return (await this.runnerRequest(instanceId, "api/v1/sessions", jsonRequest("POST", session))) as Wire;
  }

  async get(instanceId: string, sessionId: string): Promise<Wire> {
    return (await this.runnerRequest(instanceId, sessionPath(sessionId))) as Wire;
  }

  async listEvents(instanceId: string, sessionId: string, limit?: number): Promise<Wire[]> {
    return (await this.#allEvents(instanceId, sessionId)).slice(-boundedLimit(limit));
  }

  /**
   * `eventLimit` is applied after the end of the turn has been found, so a small limit can't make
   * the wait miss it.
   */
  async waitForTerminalEvents(
    instanceId: string,
    sessionId: string,
    turnId: string | undefined,
    options: WaitOptions & { eventLimit?: number } = {},
  ): Promise<Wire[]> {
    const events = await this.#untilTurnEnds(instanceId, sessionId, turnId, options);
    return events.slice(-boundedLimit(options.eventLimit));
  }

  /**
   * The class's own requests pass through here, so they reach the runner marked as coming from
   * "sessions" rather than the default "instances".
   */
  runnerRequest(instanceId: string, path: string, request?: RequestInit): Promise<unknown> {
    return this.instances.runnerRequest(instanceId, path, request, "sessions");
  }

  /** Looks through all events: among the last few the end of the turn may be missing already. */
  #untilTurnEnds(
    instanceId: string,
    sessionId: string,
    turnId: string | undefined,
    { timeoutMilliseconds, pollIntervalMilliseconds }: WaitOptions,
  ): Promise<Wire[]> {
    // Yields undefined while no terminal event is present, which keeps the wait polling; each look
    // fetches the event list anew.
    const look = async () => {
      const events = await this.#allEvents(instanceId, sessionId);
      return terminalStatusFrom(events, turnId) ? events : undefined;
    };
    const timedOut = () => `等待 Managed Agent Session 完成超时：${sessionId} turn_id=${turnId ?? ""}`;
    return waitUntil("turns", { timeoutMilliseconds, pollIntervalMilliseconds }, look, timedOut);
  }

  async #allEvents(instanceId: string, sessionId: string): Promise<Wire[]> {
    return listItems(await this.runnerRequest(instanceId, `${sessionPath(sessionId)}/events`));
  }
}

/**
 * Keeps limits within 1 to 500, with 100 when none is given: 0 becomes 1 and 1000 becomes 500. The
 * lower bound matters to callers that use `slice(-limit)`, since `slice(-0)` would return the
 * entire list.
 */
function boundedLimit(limit = 100): number {
  return Math.min(500, Math.max(1, limit));
}

/**
 * The last terminal event in list order decides: "session.status_failed" followed by
 * "session.status_idle" gives "idle". Undefined means that the turn hasn't ended as far as these
 * events show.
 */
function terminalStatusFrom(events: readonly Wire[], turnId: string | undefined): string | undefined {
  const last = ofTurn(events, turnId).findLast(({ type }) => TERMINAL.test(String(type)));
  return last && TERMINAL.exec(String(last.type))?.[1];
}

function assistantTextFrom(events: readonly Wire[], turnId: string | undefined): string {
  let latest: Wire | undefined;
  for (const event of ofTurn(events, turnId)) {
    if (!ANSWERS.includes(String(event.type))) continue;
    // Chooses by `seq`, not by position: 3, 7, 5 picks 7, and on a tie the later event wins. An
    // event without `seq` is taken only while there is no other, and a numbered one then replaces
    // it.
    if (!latest || Number(event.seq) >= Number(latest.seq ?? Number.NEGATIVE_INFINITY)) latest = event;
  }
  // Uses that one message alone. Its text parts are joined without a separator, other parts are
  // skipped, and with no reply the result is an empty string.
  return listItems(latest?.content)
    .flatMap(({ type, text }) => (type === "text" && typeof text === "string" ? [text] : []))
    .join("");
}

/**
 * A missing or empty turn id lets every event through.
 */
function ofTurn(events: readonly Wire[], turnId: string | undefined): Wire[] {
  return events.filter((event) => !turnId || event.turn_id === turnId);
}
