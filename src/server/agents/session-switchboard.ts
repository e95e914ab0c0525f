import * as acp from "@agentclientprotocol/sdk";
import type { SessionUpdate } from "#service-api/messages.ts";
import type { ToolMethod } from "./client-tools.ts";

/** Hears what the agent says and asks by itself in one session; the answers go back as they are. */
export interface SessionListener {
  onUpdate(update: SessionUpdate): void;
  onPermission(request: Record<string, unknown>): Promise<acp.RequestPermissionResponse>;
  onElicitation(request: Record<string, unknown>): Promise<acp.CreateElicitationResponse>;
  onTool(method: ToolMethod, request: Record<string, unknown>): Promise<unknown>;
}

const NOBODY: SessionListener = {
  onUpdate() {},
  onPermission: async () => ({ outcome: { outcome: "cancelled" } }),
  onElicitation: async () => ({ action: "cancel" }),
  async onTool(method) {
    throw acp.RequestError.methodNotFound(method);
  },
};

/** Several sessions may live in one agent process, and each hears only what concerns it. */
export class SessionSwitchboard {
  readonly #listeners = new Map<unknown, SessionListener>();
  #openings = 0;
  /** Agents speak of a session before they have told its id. */
  #early: { sessionId: unknown; update: SessionUpdate }[] = [];

  /** Keeps what is said of sessions that nobody knows yet, until all openings have called what this returns. */
  beginOpening(): () => void {
    this.#openings += 1;
    return () => {
      this.#openings -= 1;
      if (this.#openings === 0) this.#early = [];
    };
  }

  /** Answers what was said of the session while it was opened. */
  add(sessionId: string, listener: SessionListener): SessionUpdate[] {
    this.#listeners.set(sessionId, listener);
    return this.#early.filter((one) => one.sessionId === sessionId).map(({ update }) => update);
  }

  /** What is still said in this session is for nobody. */
  remove(sessionId: string): void {
    this.#listeners.set(sessionId, NOBODY);
  }

  clear(): void {
    this.#listeners.clear();
  }

  tell(sessionId: unknown, update: SessionUpdate): void {
    if (this.#openings === 0 || this.#listeners.has(sessionId)) this.listenerOf(sessionId).onUpdate(update);
    // An agent that goes on with a session may tell all of it again, and that is stored already.
    else if (!/chunk|tool_call|plan/.test(update.sessionUpdate)) this.#early.push({ sessionId, update });
    else this.#latest.onUpdate(update);
  }

  listenerOf(sessionId: unknown): SessionListener {
    return this.#listeners.get(sessionId) ?? this.#latest;
  }

  /** Sub-agents may have sessions of their own, which belong to the one in which they were started. */
  get #latest(): SessionListener {
    return [...this.#listeners.values()].findLast((listener) => listener !== NOBODY) ?? NOBODY;
  }
}
