/** Prompts that are said to an agent when their time comes. */
import type { FailureWords } from "./failures.ts";

export type CronTrigger =
  | {
      type: "cron";
      /** Minute, hour, day of the month, month and day of the week. */
      expr: string;
      /** Whose clocks the expression means, such as "Europe/Berlin". */
      tz: string;
    }
  | { type: "once"; at: number };

export interface CronJob {
  id: string;
  name: string;
  prompt: string;
  trigger: CronTrigger;
  agentId: string;
  status: "active" | "paused" | "done";
  running: boolean;
  /** Several pause the task. */
  consecutiveFailures: number;
  /** Its project was deleted. */
  workspaceMissing: boolean;
  nextRunAt: number | null;
  workspaceName: string | null;
  workspacePath: string | null;
  lastRun: CronRun | null;
  /** Times without a run, until the next run but one. */
  lastMissed: CronRun | null;
}

/**
 * One time that has come. "missed" ones passed while the program or the machine slept, "skipped" ones while the run before
 * was still going on.
 */
export interface CronRun extends Partial<FailureWords> {
  id: string;
  status: "due" | "running" | "completed" | "failed" | "cancelled" | "missed" | "skipped";
  dueAt: number;
  /** Where several times in a row were missed or skipped, the last of them. */
  lastDueAt?: number;
  startedAt: number | null;
  finishedAt: number | null;
  conversationId?: string;
}

/** What the service tells pages of, beside the task's id. */
export type CronEventName = "run_started" | "run_finished";
