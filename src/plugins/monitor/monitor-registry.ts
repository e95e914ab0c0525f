/*
 * Keeps the monitors of all conversations in one map, limits how many run at once and forgets
 * ended ones after a while. Callers name a monitor by its id together with their session key, and
 * a wrong key looks just like an unknown id. The running itself is done by `MonitorEntry`, while
 * the registry starts, finds, reports and stops the entries. Old entries are cleared out on
 * access, not by a timer.
 */
import { MONITOR_BOUNDS, type MonitorBounds, MonitorEntry, type MonitorParams } from "./monitor.ts";
import type { MonitorSnapshot } from "./records.ts";

export interface RegistryBounds extends MonitorBounds {
  /** Running at once, over all conversations. */
  maxMonitors: number;
  /** How long one that has ended is remembered. */
  terminalTtlMs: number;
  /**
   * Of the ended ones, the most recently finished stay.
   */
  maxTerminalRetained: number;
}

export const BOUNDS: RegistryBounds = {
  ...MONITOR_BOUNDS,
  maxMonitors: 20,
  terminalTtlMs: 900_000,
  maxTerminalRetained: 40,
};

export class MonitorLimitError extends Error {
  constructor(max: number) {
    super(`too many running monitors (max ${max}) — stop one with monitor_stop first`);
  }
}

export class MonitorNotFoundError extends Error {
  constructor(id: string) {
    super(
      `monitor ${id} not found in this conversation — it may have finished long ago and been recycled; use monitor_list`,
    );
  }
}

/** The monitors of all conversations. To each, only its own exist. */
export class MonitorRegistry {
  readonly #bounds: RegistryBounds;
  readonly #entries = new Map<string, MonitorEntry>();
  /**
   * Only ever counts up, so an id is not given out twice by the same registry, even after its
   * monitor was forgotten.
   */
  #lastId = 0;

  constructor(bounds: RegistryBounds) {
    this.#bounds = bounds;
  }

  start(params: MonitorParams): MonitorSnapshot {
    this.#prune();
    const { maxMonitors } = this.#bounds;
    // Ended monitors that are still remembered don't use up the limit.
    const running = [...this.#entries.values()].filter(({ isRunning }) => isRunning);
    if (running.length >= maxMonitors) throw new MonitorLimitError(maxMonitors);
    const entry = new MonitorEntry(String(++this.#lastId), params, this.#bounds);
    this.#entries.set(entry.id, entry);
    // Leaves the cursor where it is, so output is still new to the next report.
    return entry.report(false);
  }

  has(id: string, sessionKey: string): boolean {
    this.#prune();
    return this.#entries.get(id)?.params.sessionKey === sessionKey;
  }

  require(id: string, sessionKey: string): MonitorEntry {
    const entry = this.has(id, sessionKey) && this.#entries.get(id);
    if (!entry) throw new MonitorNotFoundError(id);
    return entry;
  }

  /** Until the monitor has ended, the time has passed or nobody waits any more. */
  async waitForTerminal(id: string, sessionKey: string, maxMs: number, signal: AbortSignal): Promise<void> {
    // `isRunning` is read once, here. The later end is learnt from `over`, which is only ever
    // resolved, so the race below can't reject and the cleanup after it is reached.
    const { isRunning, over } = this.require(id, sessionKey);
    if (!isRunning || maxMs <= 0 || signal.aborted) return;
    const { promise: gaveUp, resolve: giveUp } = Promise.withResolvers<void>();
    const timer = setTimeout(giveUp, maxMs);
    const onAbort = () => giveUp();
    signal.addEventListener("abort", onAbort);
    await Promise.race([over, gaveUp]);
    // If the monitor ended first, the timer and the listener would otherwise live on, the listener
    // as long as the signal does.
    clearTimeout(timer);
    signal.removeEventListener("abort", onAbort);
  }

  /** What is reported with `advanceCursor` is not reported again. */
  snapshot(id: string, sessionKey: string, { advanceCursor = true } = {}): MonitorSnapshot {
    return this.require(id, sessionKey).report(advanceCursor);
  }

  stop(id: string, sessionKey: string): MonitorSnapshot {
    const entry = this.require(id, sessionKey);
    // Stopping an ended monitor is no error: it keeps its state and just hands over the output not
    // yet reported.
    if (entry.isRunning) {
      entry.stop();
      void entry.params.endLeftovers?.();
    }
    return entry.report(true);
  }

  /** In the order in which they were started. */
  list(sessionKey: string): Omit<MonitorSnapshot, "new_output" | "dropped_lines">[] {
    this.#prune();
    return [...this.#entries.values()]
      .filter(({ params }) => params.sessionKey === sessionKey)
      .map((entry) => {
        // Takes the output out of the listing, and so leaves it unreported for a later snapshot.
        const { new_output: _, dropped_lines: __, ...rest } = entry.report(false);
        return rest;
      });
  }

  stopAll(sessionKey: string): void {
    for (const { monitor_id } of this.list(sessionKey)) this.stop(monitor_id, sessionKey);
  }

  dispose(): void {
    // Must come before the map is cleared, since afterwards nothing here could reach the entries
    // to stop them.
    for (const entry of this.#entries.values()) entry.stop();
    this.#entries.clear();
  }

  #prune(): void {
    const { terminalTtlMs, maxTerminalRetained } = this.#bounds;
    // Latest end first, so that the index counts how many ended later. With 40 retained, the entry
    // at index 40, the 41st, is dropped even if its time isn't up. Running ones are never touched.
    const ended = [...this.#entries.values()]
      .filter(({ isRunning }) => !isRunning)
      .sort((a, b) => (b.finishedAt ?? 0) - (a.finishedAt ?? 0));
    for (const [index, { id, finishedAt = 0 }] of ended.entries())
      if (index >= maxTerminalRetained || performance.now() - finishedAt >= terminalTtlMs)
        this.#entries.delete(id);
  }
}

export const MONITORS = new MonitorRegistry(BOUNDS);
