/** A timer stands still while the machine sleeps, and hears nothing of a clock that is set. */
const LOOK_EVERY_MS = 30_000;
/** Timers ring a moment before their time, and then nothing would be due yet. */
const EARLY_BY_MS = 5;
/** What could not be done at its time is not tried without end. */
const PAUSE_MS = 500;

export interface Alarm {
  /** The next time is another one. */
  reset(): void;
  stop(): void;
}

/** Calls `onTime` at the next time, and often enough in between to find one that has passed unheard. */
export function startAlarm({ nextTime, onTime }: { nextTime(): number | undefined; onTime(): void }): Alarm {
  let timer: NodeJS.Timeout | undefined;
  const wait = (overdueMs: number) => {
    clearTimeout(timer);
    const left = (nextTime() ?? Number.POSITIVE_INFINITY) - Date.now();
    timer = setTimeout(ring, left > 0 ? Math.min(left + EARLY_BY_MS, LOOK_EVERY_MS) : overdueMs);
  };
  const ring = () => {
    onTime();
    wait(PAUSE_MS);
  };
  ring();
  return { reset: () => wait(0), stop: () => clearTimeout(timer) };
}
