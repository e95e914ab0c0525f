import { setTimeout as pause } from "node:timers/promises";
import { endOf, LineWindow, MAX_LINE_CHARS } from "./output-lines.ts";
import { findPatterns } from "./pattern-search.ts";
import { type ProbeBounds, runProbeCommand } from "./probe-command.ts";
import type { MonitorSnapshot, MonitorState } from "./records.ts";

export interface MonitorParams {
  /** For a shell. */
  command: string;
  cwd: string;
  env?: NodeJS.ProcessEnv;
  donePattern: string;
  failPattern?: string | undefined;
  /** From the end of one run to the start of the next. */
  intervalMs: number;
  /** The conversation that it belongs to; for others it doesn't exist. */
  sessionKey: string;
  /** Ends what the command has left running. */
  endLeftovers?(): Promise<void>;
}

export interface MonitorBounds extends ProbeBounds {
  /** For one run. */
  commandTimeoutMs: number;
  /** Runs in a row without an exit code. */
  maxConsecutiveFailures: number;
  /** Agents write the patterns, and some would search for ever. */
  matchTimeoutMs: number;
  /** How much new output one report holds. */
  outputChunkChars: number;
}

export const MONITOR_BOUNDS: MonitorBounds = {
  commandTimeoutMs: 30_000,
  maxConsecutiveFailures: 3,
  scanWindowLines: 2000,
  maxLineChars: MAX_LINE_CHARS,
  matchWindowChars: 262_144,
  matchTimeoutMs: 5000,
  outputChunkChars: 4000,
};

/** Goes on evenly whatever is done to the clock. */
const now = () => performance.now();

/** One command that runs again and again, until its output says that something is over. */
export class MonitorEntry {
  readonly id: string;
  readonly params: MonitorParams;
  readonly #bounds: MonitorBounds;
  readonly #window: LineWindow;
  readonly #ending = new AbortController();
  readonly #startedAt = now();
  readonly #over = Promise.withResolvers<void>();
  #state: MonitorState = "running";
  #finishedAt: number | undefined;
  #matched: string | undefined;
  #polls = 0;
  #lastExitCode: number | null = null;
  #lastOutput: string[] = [];
  #outputChanged = false;
  #changedAt = this.#startedAt;
  /** Up to which line the output was reported. */
  #cursor = 0;
  /** Lines that single runs have lost, and how many of these were reported. */
  #droppedTotal = 0;
  #droppedReported = 0;

  constructor(id: string, params: MonitorParams, bounds: MonitorBounds) {
    this.id = id;
    this.params = params;
    this.#bounds = bounds;
    const { scanWindowLines, maxLineChars, matchWindowChars } = bounds;
    this.#window = new LineWindow(scanWindowLines, maxLineChars, matchWindowChars);
    void this.#watch();
  }

  get isRunning(): boolean {
    return this.#state === "running";
  }

  /** Absent while it runs. */
  get finishedAt(): number | undefined {
    return this.#finishedAt;
  }

  /** Settles when it has ended, in whatever way. */
  get over(): Promise<void> {
    return this.#over.promise;
  }

  stop(): void {
    this.#settle("stopped");
    this.#ending.abort();
  }

  /** What is reported with `advanceCursor` is not reported again. */
  report(advanceCursor: boolean): MonitorSnapshot {
    const { lines, dropped, cursor } = this.#window.since(this.#cursor);
    const unreported = this.#droppedTotal - this.#droppedReported;
    if (advanceCursor) {
      this.#cursor = cursor;
      this.#droppedReported = this.#droppedTotal;
    }
    return {
      monitor_id: this.id,
      state: this.#state,
      command: this.params.command,
      polls: this.#polls,
      elapsed_seconds: seconds((this.#finishedAt ?? now()) - this.#startedAt),
      ...(this.#matched !== undefined && { matched: this.#matched }),
      last_exit_code: this.#lastExitCode,
      output_changed: this.#outputChanged,
      silent_seconds: seconds(now() - this.#changedAt),
      new_output: endOf(lines.join("\n"), this.#bounds.outputChunkChars),
      dropped_lines: dropped + unreported,
      total_lines: cursor + this.#droppedTotal,
    };
  }

  /** Never fails: whatever goes wrong ends the monitor. */
  async #watch(): Promise<void> {
    try {
      const { failPattern, donePattern } = this.params;
      // Says at once what is wrong with them.
      for (const pattern of [failPattern, donePattern]) new RegExp(pattern ?? "");
      for (let failures = 0; this.isRunning; ) {
        const exitCode = await this.#poll();
        if (!this.isRunning) return;
        await this.#lookForEnd();
        failures = exitCode === null ? failures + 1 : 0;
        if (this.isRunning && failures >= this.#bounds.maxConsecutiveFailures)
          throw new Error(this.#whatFailed(failures));
        if (this.isRunning) await pause(this.params.intervalMs, undefined, { signal: this.#ending.signal });
      }
    } catch (error) {
      if (!this.isRunning) return;
      this.#window.push([(error as Error).message]);
      this.#settle("error");
    }
  }

  #whatFailed(times: number): string {
    const limit = seconds(this.#bounds.commandTimeoutMs);
    return `The command could not be started, crashed or took more than ${limit} s, ${times} times in a row.`;
  }

  async #poll(): Promise<number | null> {
    const { command, cwd, env } = this.params;
    const { commandTimeoutMs } = this.#bounds;
    const place = { cwd, env };
    const run = await runProbeCommand(command, place, commandTimeoutMs, this.#bounds, this.#ending.signal);
    if (!this.isRunning) return null;
    const { lines, dropped } = run.window.since(0);
    this.#polls += 1;
    this.#lastExitCode = run.exitCode;
    this.#window.push(lines);
    this.#droppedTotal += dropped;
    this.#outputChanged = !isSame(lines, this.#lastOutput);
    if (this.#outputChanged) this.#changedAt = now();
    this.#lastOutput = lines;
    return run.exitCode;
  }

  async #lookForEnd(): Promise<void> {
    const { failPattern, donePattern } = this.params;
    const patterns = [...(failPattern ? [failPattern] : []), donePattern];
    const { matchWindowChars, matchTimeoutMs } = this.#bounds;
    const found = await findPatterns(patterns, this.#window.tail(matchWindowChars), matchTimeoutMs);
    const [failed, done] = failPattern ? found : [null, ...found];
    if (typeof failed === "string") this.#settle("failed", failed);
    else if (typeof done === "string") this.#settle("done", done);
  }

  /** The first end is the one that counts. */
  #settle(state: MonitorState, matched?: string): void {
    if (!this.isRunning) return;
    this.#state = state;
    this.#finishedAt = now();
    // A pattern may have found all that there is.
    if (matched !== undefined) this.#matched = endOf(matched, this.#bounds.outputChunkChars);
    this.#over.resolve();
  }
}

function seconds(ms: number): number {
  return Math.round(ms / 1000);
}

function isSame(lines: string[], others: string[]): boolean {
  return lines.length === others.length && lines.every((line, index) => line === others[index]);
}
