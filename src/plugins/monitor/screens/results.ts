/** What a monitor's tools have answered, as far as it can be drawn. */
import { MONITOR_STATES, type MonitorSnapshot } from "#plugins/monitor/records.ts";
import { isPlainObject } from "#transcript/values.ts";

/**
 * Only state, polls and elapsed_seconds are required, because isMonitorResult checks just these.
 * The other fields may be missing, and their types are taken on trust from the JSON.
 */
export type MonitorResult = Partial<MonitorSnapshot> &
  Pick<MonitorSnapshot, "state" | "polls" | "elapsed_seconds"> & {
    output_truncated?: boolean;
    last_output?: string;
  };

export function parseMonitorResult(text: string | undefined): MonitorResult | undefined {
  const value = parseJson(text);
  return isMonitorResult(value) ? value : undefined;
}

/**
 * Entries that don't fit are left out one by one, so a single odd one doesn't cost the whole list.
 */
export function parseMonitorList(text: string | undefined): { monitors: MonitorResult[] } | undefined {
  const value = parseJson(text);
  return isPlainObject(value) && Array.isArray(value.monitors)
    ? { monitors: value.monitors.filter(isMonitorResult) }
    : undefined;
}

export function monitorOutputOf({ last_output, new_output }: MonitorResult): string | undefined {
  // An empty string counts as no output, hence || and not ??.
  return last_output || new_output || undefined;
}

/**
 * Rounds to the nearest unit: 90 gives "2m", 3599 gives "60m" and 5400 gives "2h".
 */
export function formatQuietDuration(seconds: number): string {
  if (seconds < 60) return `${seconds}s`;
  return seconds < 3600 ? `${Math.round(seconds / 60)}m` : `${Math.round(seconds / 3600)}h`;
}

function parseJson(text: string | undefined): unknown {
  try {
    // Empty or missing text passes through unparsed; the callers' shape checks then turn it down.
    return text && JSON.parse(text);
  } catch {
    return undefined;
  }
}

function isMonitorResult(value: unknown): value is MonitorResult {
  return (
    isPlainObject(value) &&
    (MONITOR_STATES as readonly unknown[]).includes(value.state) &&
    typeof value.polls === "number" &&
    typeof value.elapsed_seconds === "number"
  );
}
