/*
 * Keeps everything users make in one in-memory map and lets its status move on with time. No timer
 * runs: a record holds a list of states and the moment it entered them, and each read works out
 * the current state from the clock. Creating, starting and stopping only choose another list and
 * reset that moment. Writes to an unknown id do nothing and raise no error, so callers check for
 * existence first.
 */
import { randomUUID } from "node:crypto";

export type Row = Record<string, unknown>;

/** The platform says no, and why. */
export class Refusal extends Error {
  readonly status: number;
  readonly code: string | number;

  constructor(status: number, code: string | number, message: string) {
    super(message);
    this.status = status;
    this.code = code;
  }
}

interface Kind {
  id: string;
  /** States from creation on; the last one stays. */
  starts: readonly unknown[];
  fails: readonly unknown[];
  /**
   * A kind needs this before stop() is used on it: with no list to enter, its status would read as
   * undefined.
   */
  stops?: readonly unknown[];
}

/** Everything that people can make on the platform. A name that begins with "fail-" ends in the failure. */
export const KINDS = {
  train: {
    id: "job_id",
    starts: ["job_creating", "job_queuing", "job_running"],
    fails: ["job_creating", "job_failed"],
    stops: ["job_stopping", "job_stopped"],
  },
  hpc: {
    id: "job_id",
    starts: ["QUEUEING", "CREATING", "RUNNING"],
    fails: ["CREATING", "FAILED"],
    stops: ["STOPPED"],
  },
  notebook: {
    id: "notebook_id",
    starts: ["PENDING", "CREATING", "RUNNING"],
    fails: ["PENDING", "FAILED"],
    stops: ["STOPPING", "STOPPED"],
  },
  serving: {
    id: "inference_serving_id",
    starts: ["CREATING", "RUNNING"],
    fails: ["CREATING", "FAILED"],
    stops: ["STOPPED"],
  },
  ray: { id: "ray_job_id", starts: [1, 2, 3], fails: [1, 5], stops: [6] },
  model: { id: "model_id", starts: [1, 2], fails: [1, 3] },
  agent: { id: "agent_id", starts: ["READY"], fails: ["FAILED"] },
  instance: {
    id: "instance_id",
    starts: ["CREATING", "RUNNING"],
    fails: ["CREATING", "FAILED"],
    stops: ["STOPPED"],
  },
  mcp: { id: "mcp_id", starts: ["READY"], fails: ["FAILED"] },
  skill: { id: "skill_id", starts: ["READY"], fails: ["FAILED"] },
  llm: { id: "service_id", starts: ["ACTIVE"], fails: ["FAILED"] },
  webAgent: { id: "agent_id", starts: ["READY"], fails: ["FAILED"] },
  key: { id: "key_id", starts: ["ACTIVE"], fails: ["FAILED"] },
} as const satisfies Record<string, Kind>;

export type KindName = keyof typeof KINDS;

interface Life {
  row: Row;
  states: readonly unknown[];
  since: number;
}

/** What exists on the platform, in one spelling for both editions. */
export class Records {
  /** How long a state lasts; 0 passes them all at once. */
  stateMs: number;
  readonly #lives = new Map<string, Life>();

  constructor(stateMs: number) {
    this.stateMs = stateMs;
  }

  create(kind: KindName, fields: Row, userId: string): Row {
    const { id: idKey, starts, fails }: Kind = KINDS[kind];
    // An id among the fields is kept, and creating the same kind and id again replaces the earlier
    // record. The kind is part of the map key, so a train and an hpc job may share a job_id.
    const id = String(fields[idKey] ?? `${kind}-${randomUUID().slice(0, 8)}`);
    // Id, owner and time come after the fields, so a caller can't set the last two.
    const row = { ...fields, [idKey]: id, created_by: userId, created_at: new Date().toISOString() };
    const states = String(fields.name ?? "").startsWith("fail-") ? fails : starts;
    this.#lives.set(`${kind} ${id}`, { row, states, since: Date.now() });
    return this.get(kind, id) as Row;
  }

  get(kind: KindName, id: unknown): Row | undefined {
    const life = this.#lives.get(`${kind} ${id}`);
    if (!life) return undefined;
    // With stateMs 1000, a train job 2500 ms old is at step 2, "job_running"; at 9000 ms step 9 is
    // capped to that same last state. Infinity makes 0 land on the last state at once.
    const step = this.stateMs > 0 ? Math.floor((Date.now() - life.since) / this.stateMs) : Infinity;
    // The status is written last and thus hides any status stored by a change. The result is a
    // shallow copy, so setting a field on it leaves the store alone.
    return { ...life.row, status: life.states[Math.min(step, life.states.length - 1)] };
  }

  all(kind: KindName): Row[] {
    const idKey = KINDS[kind].id;
    const lives = [...this.#lives].filter(([key]) => key.startsWith(`${kind} `));
    return lives.map(([, { row }]) => this.get(kind, row[idKey]) as Row);
  }

  /** What the fields leave out is gone, but for what the platform itself has written. */
  replace(kind: KindName, id: unknown, fields: Row, kept: readonly string[]): void {
    const life = this.#lives.get(`${kind} ${id}`);
    if (!life) return;
    const own = [KINDS[kind].id, "created_by", "created_at", "workspace_id", "project_id", ...kept];
    // Only the row is swapped; states and since stay, so an update doesn't restart the life cycle.
    life.row = { ...Object.fromEntries(own.map((name) => [name, life.row[name]])), ...fields };
  }

  change(kind: KindName, id: unknown, fields: Row): void {
    const life = this.#lives.get(`${kind} ${id}`);
    if (life) Object.assign(life.row, fields);
  }

  start(kind: KindName, id: unknown): void {
    // Takes the normal list even for a "fail-" name, so a failed record that is started again ends
    // up running.
    this.enter(kind, id, KINDS[kind].starts);
  }

  stop(kind: KindName, id: unknown): void {
    const { stops = [] }: Kind = KINDS[kind];
    this.enter(kind, id, stops);
  }

  enter(kind: KindName, id: unknown, states: readonly unknown[]): void {
    const life = this.#lives.get(`${kind} ${id}`);
    if (life) Object.assign(life, { states, since: Date.now() });
  }

  delete(kind: KindName, id: unknown): boolean {
    return this.#lives.delete(`${kind} ${id}`);
  }
}
