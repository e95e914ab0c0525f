/*
 * Two polling loops that call `look` until it returns something other than undefined; null
 * therefore counts as found, and an error from `look` ends the wait unchanged. `waitUntil` takes
 * its pace and its way of stopping from a table by kind. `waitForState` gets its pace from the
 * caller, can be aborted, and fails with coded errors.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { VantrelError } from "../core/errors.ts";

const DEFAULT_TIMEOUT_MS = 600_000;

export interface WaitOptions {
  timeoutMilliseconds?: number;
  pollIntervalMilliseconds?: number;
  maxPolls?: number;
}

interface WaitRule {
  intervalMs: number;
  checksOptions?: true;
  /** However short the time is. */
  alwaysReads?: true;
  maxPolls?: number;
  /** Time is looked at after a read only, and no pause is cut short. */
  wholePauses?: true;
}

const WAITS = {
  jobs: { intervalMs: 5000, checksOptions: true, alwaysReads: true },
  hosted: { intervalMs: 5000, maxPolls: 120 },
  turns: { intervalMs: 1000 },
  notebooks: { intervalMs: 2000, alwaysReads: true, wholePauses: true },
} satisfies Record<string, WaitRule>;

/** Polls until `look` finds what it waits for; it throws where that can't come any more. */
export async function waitUntil<T>(
  kind: keyof typeof WAITS,
  options: WaitOptions,
  look: () => Promise<T | undefined>,
  timedOut: () => string,
): Promise<T> {
  const rule: WaitRule = WAITS[kind];
  const { timeoutMilliseconds = DEFAULT_TIMEOUT_MS, pollIntervalMilliseconds = rule.intervalMs } = options;
  if (rule.checksOptions) {
    if (!(Number.isFinite(timeoutMilliseconds) && timeoutMilliseconds > 0))
      throw new Error("timeoutMilliseconds 必须大于 0");
    if (!(Number.isFinite(pollIntervalMilliseconds) && pollIntervalMilliseconds >= 0))
      throw new Error("pollIntervalMilliseconds 不能小于 0");
  }
  const deadline = Date.now() + timeoutMilliseconds;
  const isTimeUp = () => Date.now() >= deadline;
  // The caller's limit beats the rule's. With quick reads, 120 hosted polls have 119 pauses of 5 s
  // between them, 595 s in all, so the count runs out just before the default 600 s.
  const maxPolls = options.maxPolls ?? rule.maxPolls ?? Infinity;
  for (let poll = 1; poll <= maxPolls; poll++) {
    if (isTimeUp() && !rule.wholePauses && !(rule.alwaysReads && poll === 1)) break;
    const found = await look();
    if (found !== undefined) return found;
    // Leaves before a pause that no read would follow.
    if (poll === maxPolls || (isTimeUp() && rule.wholePauses)) break;
    const left = Math.max(0, deadline - Date.now());
    await sleep(rule.wholePauses ? pollIntervalMilliseconds : Math.min(pollIntervalMilliseconds, left));
  }
  throw new Error(timedOut());
}

export interface PrivateWaitOptions {
  timeoutMs?: number;
  intervalMs?: number;
  signal?: AbortSignal;
}

interface WaitMessages {
  aborted: string;
  timedOut: string;
  /** What was waited for: it goes on without the one who waited. */
  details: Record<string, string>;
}

/** The private edition's waits can be called off, and their failures have codes. */
export async function waitForState<T>(
  { timeoutMs = DEFAULT_TIMEOUT_MS, intervalMs, signal }: PrivateWaitOptions,
  usualIntervalMs: number,
  { aborted: abortedMessage, timedOut, details }: WaitMessages,
  look: () => Promise<T | undefined>,
): Promise<T> {
  const start = Date.now();
  const aborted = (cause?: unknown) => new VantrelError("WAIT_ABORTED", abortedMessage, { cause, details });
  // Runs on both sides of a read, but a found value is returned before the second check, so it
  // wins over a timeout or abort that came during the read. Abort is tested first and wins over
  // timeout.
  const guard = () => {
    if (signal?.aborted) throw aborted();
    if (Date.now() - start >= timeoutMs) throw new VantrelError("WAIT_TIMEOUT", timedOut, { details });
  };
  for (;;) {
    guard();
    const found = await look();
    if (found !== undefined) return found;
    guard();
    try {
      await sleep(Math.max(0, intervalMs ?? usualIntervalMs), undefined, { signal });
    } catch (error) {
      // An aborted pause rejects with the timer's own error, which is kept as the cause of
      // WAIT_ABORTED.
      throw signal?.aborted ? aborted(error) : error;
    }
  }
}
