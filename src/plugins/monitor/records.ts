/** What the tools answer, and the pages draw. */

export const MONITOR_STATES = ["running", "done", "failed", "error", "stopped"] as const;
export type MonitorState = (typeof MONITOR_STATES)[number];

export interface MonitorSnapshot {
  monitor_id: string;
  state: MonitorState;
  command: string;
  /** How often the command has run. */
  polls: number;
  elapsed_seconds: number;
  /** The text that a pattern has found. */
  matched?: string;
  last_exit_code: number | null;
  /** Whether the last run printed something else than the one before. */
  output_changed: boolean;
  silent_seconds: number;
  /** Since the last report. */
  new_output: string;
  /** Lost since the last report. */
  dropped_lines: number;
  total_lines: number;
}
