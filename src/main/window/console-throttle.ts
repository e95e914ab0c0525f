const MAX_RENDERER_CONSOLE_LOGS_PER_MINUTE = 120;
const RENDERER_CONSOLE_WINDOW_MS = 60_000;

/** Lets so many messages through in each period, and tells once when it begins to drop them. */
export function createConsoleThrottle(start = Date.now()) {
  let periodStart = start;
  let counted = 0;
  return {
    limitPerMinute: MAX_RENDERER_CONSOLE_LOGS_PER_MINUTE,
    count(now = Date.now()): "keep" | "first-drop" | "drop" {
      if (now - periodStart > RENDERER_CONSOLE_WINDOW_MS) {
        periodStart = now;
        counted = 0;
      }
      counted++;
      if (counted <= MAX_RENDERER_CONSOLE_LOGS_PER_MINUTE) return "keep";
      return counted === MAX_RENDERER_CONSOLE_LOGS_PER_MINUTE + 1 ? "first-drop" : "drop";
    },
  };
}
