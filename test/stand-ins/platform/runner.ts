/*
 * Plays an agent's HTTP program: a method and a path select the answer, and sessions live in a map
 * for as long as the runner does. Posting to the sessions path opens one, and posting to its
 * events path appends a whole turn, which a later read of the events returns. Paths that name an
 * unknown session are refused with 404.
 */
import { randomUUID } from "node:crypto";
import { Refusal, type Row } from "./records.ts";

interface Session {
  record: Row;
  events: Row[];
}

/** The program behind each instance of a managed agent. It answers a message with the message. */
export class AgentRunner {
  readonly #sessions = new Map<string, Session>();

  answer(method: string, path: string, body: Row): unknown {
    if (path === "readyz") return { status: "ok" };
    if (path === "api/v1/info") return { version: "1" };
    if (path === "api/v1/tools") return [{ name: "shell" }];
    if (path === "api/v1/sessions") {
      return method === "POST"
        ? this.#open(body)
        : { sessions: [...this.#sessions.values()].map(({ record }) => record) };
    }
    // A path that doesn't match leaves the id empty, so it ends in the same 404 as an unknown
    // session.
    const [, id = "", part] = /^api\/v1\/sessions\/([^/]+)(?:\/(.+))?$/.exec(path) ?? [];
    const session = this.#sessions.get(decodeURIComponent(id));
    if (!session) throw new Refusal(404, "NotFound", `session ${id} 不存在`);
    if (part === "events") return method === "POST" ? this.#say(session, body) : session.events;
    if (part === "tools") return [{ name: "shell" }];
    if (part === "agent-events") return [];
    if (part === "cancel") return { cancelled: true };
    if (method === "DELETE") return { deleted: this.#sessions.delete(decodeURIComponent(id)) };
    return method === "PATCH" ? Object.assign(session.record, body) : session.record;
  }

  #open(fields: Row): Row {
    const record = { ...fields, session_id: randomUUID() };
    this.#sessions.set(record.session_id, { record, events: [] });
    return record;
  }

  #say({ events }: Session, body: Row): Row {
    const turnId = randomUUID();
    const [said] = body.events as Row[];
    const turn = [said, { type: "agent.message", content: said?.content }, { type: "session.status_idle" }];
    // seq is the log's length before each push: the first turn gets 0 to 2, the second 3 to 5.
    // Only the first event sent is answered.
    for (const event of turn) events.push({ ...event, turn_id: turnId, seq: events.length });
    return { turn_id: turnId };
  }
}
