export type CrashLoopCounter = ReturnType<typeof createCrashLoopCounter>;

/** Tells crashes that happen now and then from those that a restart doesn't cure. */
export function createCrashLoopCounter(windowMs: number, maxCrashes: number) {
  let times: number[] = [];
  return {
    /** Answers whether it's time to give up. */
    record(now = Date.now()): boolean {
      times = times.filter((time) => now - time < windowMs);
      if (times.length >= maxCrashes) return true;
      times.push(now);
      return false;
    },
  };
}
