import { STREAM_SILENCE_LIMIT_MS } from "#service-api/events.ts";

const CHECK_EVERY_MS = 5_000;

/** Calls `onIdle` once when nothing has touched it for as long as the limit says. */
export function createInactivityWatchdog(
  onIdle: () => void,
  limitMs = STREAM_SILENCE_LIMIT_MS,
): { touch(): void; stop(): void } {
  let lastSign = performance.now();
  let lastCheck = lastSign;
  const timer = setInterval(() => {
    const now = performance.now();
    // A check that comes this late was held up by a sleeping machine or a hidden window, and so were the signs of life.
    if (now - lastCheck >= limitMs) lastSign = now;
    lastCheck = now;
    if (now - lastSign < limitMs) return;
    clearInterval(timer);
    onIdle();
  }, CHECK_EVERY_MS);
  return {
    touch() {
      lastSign = performance.now();
    },
    stop: () => clearInterval(timer),
  };
}
