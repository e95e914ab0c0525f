import type { AgentDescriptor } from "#harness-contract/agents.ts";
import type { AgentConnection } from "./agent-connection.ts";

export interface AgentStart {
  agent: AgentDescriptor;
  /** The folder that its process is started in. */
  folder: string;
  /** Whether that is of no importance for a conversation elsewhere. */
  fitsAnyFolder: boolean;
  /** Changes whenever an agent that was started earlier would be another one. */
  environment: string;
}

interface Spare {
  start: AgentStart;
  connection: Promise<AgentConnection>;
  expiry: NodeJS.Timeout;
}

/** Enough to write a prompt in. */
const KEPT_MS = 5 * 60_000;
/** For a user who can't decide between agents; each takes some hundred megabytes. */
const MOST_KEPT = 2;

/**
 * Agents that nobody works with yet. Whoever asks an agent something outside of any conversation starts one, and the next
 * conversation takes it over, even in the middle of its start, instead of waiting for another.
 */
export class SpareAgents {
  readonly #launch: (start: AgentStart) => Promise<AgentConnection>;
  readonly #spares = new Map<string, Spare>();

  constructor(launch: (start: AgentStart) => Promise<AgentConnection>) {
    this.#launch = launch;
  }

  /** For a question; the agent stays here. */
  borrow(start: AgentStart): Promise<AgentConnection> {
    const spare = this.#find(start) ?? this.#start(start);
    spare.expiry.refresh();
    return spare.connection;
  }

  /** For good: whoever takes it ends it. */
  take(start: AgentStart): Promise<AgentConnection> | undefined {
    const spare = this.#find(start);
    if (spare) this.#forget(spare);
    return spare?.connection;
  }

  /** One that has failed to answer: what was missing is found by a new one only. */
  discard(start: AgentStart): void {
    const spare = this.#find(start);
    if (spare) this.#end(spare);
  }

  endAll(): void {
    for (const spare of this.#spares.values()) this.#end(spare);
  }

  /** One that was started under other settings is of no use any more. */
  #find({ agent, folder, environment, fitsAnyFolder }: AgentStart): Spare | undefined {
    const spare = this.#spares.get(agent.id);
    const isFit =
      spare?.start.environment === environment && (fitsAnyFolder || spare.start.folder === folder);
    if (!spare || isFit) return spare;
    this.#end(spare);
    return undefined;
  }

  #start(start: AgentStart): Spare {
    const [oldest] = this.#spares.values();
    if (oldest && this.#spares.size >= MOST_KEPT) this.#end(oldest);
    const connection = this.#launch(start);
    const spare = { start, connection, expiry: setTimeout(() => this.#end(spare), KEPT_MS) };
    spare.expiry.unref();
    this.#spares.set(start.agent.id, spare);
    const forget = () => this.#forget(spare);
    connection.then(({ exited }) => exited.then(forget), forget);
    return spare;
  }

  #end(spare: Spare): void {
    this.#forget(spare);
    spare.connection.then(
      (connection) => connection.end(),
      () => {
        // Whoever has asked for it was told why it didn't start.
      },
    );
  }

  #forget(spare: Spare): void {
    clearTimeout(spare.expiry);
    if (this.#spares.get(spare.start.agent.id) === spare) this.#spares.delete(spare.start.agent.id);
  }
}
