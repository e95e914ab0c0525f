/**
 * Finds everything that a program has started, also what has outlived its parent or gone into a group of its own:
 * children inherit a variable that names their family. Only Linux shows it, so elsewhere a family looks empty.
 */
import { randomUUID } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";

interface Member {
  pid: number;
  parent: number;
  /** Tells a process from a later one with the same number. */
  startedAt: string;
}

const FAMILY_VARIABLE = "ORVEK_STARTED_BY";
const LOOK_INTERVAL_MS = 20;
/** Only a process that hangs in the system itself takes longer. */
const KILL_WAIT_MS = 200;

export class ProcessFamily {
  readonly #name: string;

  /** Families of one house can be told from all others, also by a later run of the program. */
  constructor(house: string) {
    this.#name = `${house}#`;
  }

  branch(): ProcessFamily {
    return new ProcessFamily(this.#name + randomUUID());
  }

  /** What the first member has to be started with. */
  get variables(): Record<string, string> {
    return { [FAMILY_VARIABLE]: this.#name };
  }

  members(): Member[] {
    const mark = `${FAMILY_VARIABLE}=${this.#name}`;
    const all = readdirSafely("/proc").flatMap((name) =>
      /^\d+$/.test(name) ? (look(Number(name)) ?? []) : [],
    );
    const found = new Set(all.filter(({ pid }) => hasVariable(pid, mark)));
    // Some clear their variables, but they still have a parent.
    for (let before = -1; before < found.size; ) {
      before = found.size;
      const pids = new Set([...found].map(({ pid }) => pid));
      for (const member of all) if (pids.has(member.parent)) found.add(member);
    }
    return [...found];
  }

  /** Asks all members to end and, after the grace time, makes them. Some may be known from before their parent ended. */
  async end(graceMs: number, known: Member[] = []): Promise<void> {
    const members = [...known, ...this.members()].filter(isAlive);
    send("SIGTERM", members);
    await allGone(members, graceMs);
    const stubborn = [...members, ...this.members()].filter(isAlive);
    send("SIGKILL", stubborn);
    await allGone(stubborn, KILL_WAIT_MS);
  }
}

async function allGone(members: Member[], limitMs: number): Promise<void> {
  const deadline = performance.now() + limitMs;
  while (members.some(isAlive) && performance.now() < deadline) await pause(LOOK_INTERVAL_MS);
}

function send(signal: NodeJS.Signals, members: Member[]): void {
  for (const { pid } of members) {
    try {
      process.kill(pid, signal);
    } catch {
      // It has just ended by itself.
    }
  }
}

function isAlive({ pid, startedAt }: Member): boolean {
  return look(pid)?.startedAt === startedAt;
}

function look(pid: number): Member | undefined {
  // The program's name stands in brackets and may hold anything.
  const [state, parent, ...rest] = readSafely(`/proc/${pid}/stat`).split(") ").at(-1)?.split(" ") ?? [];
  const startedAt = rest[17];
  return startedAt && state !== "Z" ? { pid, parent: Number(parent), startedAt } : undefined;
}

function hasVariable(pid: number, start: string): boolean {
  return `\0${readSafely(`/proc/${pid}/environ`)}`.includes(`\0${start}`);
}

/** Processes end while they are looked at, and those of other users are closed. */
function readSafely(path: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return "";
  }
}

function readdirSafely(path: string): string[] {
  try {
    return readdirSync(path);
  } catch {
    return [];
  }
}
