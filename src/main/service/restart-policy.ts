export interface RestartSettings {
  baseDelayMs: number;
  maxDelayMs: number;
  maxAttempts: number;
  healthyResetMs: number;
}

export type RestartPolicy = ReturnType<typeof createRestartPolicy>;

/** Each restart in a row waits twice as long as the one before, until there have been too many. */
export function createRestartPolicy({
  baseDelayMs,
  maxDelayMs,
  maxAttempts,
  healthyResetMs,
}: RestartSettings) {
  let attempts = 0;
  let lastHealthyAt: number | undefined;
  return {
    noteHealthy(now = Date.now()): void {
      lastHealthyAt = now;
    },
    /** Null means that it's time to give up. */
    nextDelayMs(now = Date.now()): number | null {
      if (lastHealthyAt !== undefined && now - lastHealthyAt >= healthyResetMs) {
        attempts = 0;
        lastHealthyAt = undefined;
      }
      if (attempts >= maxAttempts) return null;
      return Math.min(baseDelayMs * 2 ** attempts++, maxDelayMs);
    },
  };
}
