/**
 * How a task runs. When its time has come, the run is written down together with the next time; then it gets a
 * conversation; and it has begun when the conversation's turn is stored, in the same step. So the program can end at any
 * moment: what hasn't begun by then begins after the next start, and nothing begins twice.
 */
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { CronEventName, CronTrigger } from "#service-api/crons.ts";
import type { FailureWords } from "#service-api/failures.ts";
import { failureWords } from "../http/failures.ts";
import type { Log } from "../process/log.ts";
import type { LiveConversation } from "../turns/live-conversation.ts";
import { SERVICE_STOPPED, type TurnEnd } from "../turns/turn-end.ts";
import type { CronStore, DueRun, StoredJob } from "./store.ts";
import { nextTime, timeBefore } from "./timetable.ts";

export interface CronRunsOptions {
  store: CronStore;
  /** Makes the conversation that a run takes place in; fails when the task can't run. */
  createConversation(job: StoredJob): string;
  liveConversation(id: string): Pick<LiveConversation, "prompt">;
  onEvent(name: CronEventName, about: { cronId: string; conversationId?: string }): void;
  log: Log;
}

export type CronRuns = ReturnType<typeof createCronRuns>;

/** Tells where a message comes from. */
export const CRON_ORIGIN = "plugin:cron";
const MINUTE_MS = 60_000;
/** A recurring task that is later than this waits for its next time. */
const LATE_AT_MOST_MS = { cron: 5 * MINUTE_MS, once: 24 * 60 * MINUTE_MS };
const FAILURES_THAT_PAUSE = 3;
/** Many tasks have the same minute. Twenty agents that start together are all too slow to answer. */
const AT_WORK_AT_MOST = 4;

export function createCronRuns({
  store,
  createConversation,
  liveConversation,
  onEvent,
  log,
}: CronRunsOptions) {
  let atWork = 0;
  let isStopped = false;

  /** Does what the clock asks for. */
  function look(atMost: number): void {
    try {
      noteTimes(Date.now());
      beginDue(atMost);
    } catch (error) {
      // The next look is soon.
      log.error({ error }, "cron.notLooked");
    }
  }

  /** Writes down which times have come, and which is the next. */
  function noteTimes(now: number): void {
    for (const job of store.whoseTimeHasCome(now)) {
      try {
        const hasPassed = store.inOneStep(() => {
          const isWithoutRun = noteTime(job, now);
          store.closeSpent();
          return isWithoutRun;
        });
        if (hasPassed) onEvent("run_finished", { cronId: job.id });
      } catch (error) {
        log.error({ cron: job.id, error }, "cron.timeNotNoted");
      }
    }
  }

  /** Answers whether a time has passed without a run. */
  function noteTime(job: StoredJob, now: number): boolean {
    const { number, trigger, nextRunAt: first } = job;
    store.update(number, { nextRunAt: nextTime(trigger, now), reckonedAt: now });
    // The clock was set back, and that was all.
    if (first === null || first > now) return false;

    const last = timeBefore(trigger, now + 1) ?? first;
    if (store.isRunning(number)) {
      store.notePassed(number, "skipped", first, last);
      return true;
    }
    if (isTooLate(trigger, last, now)) {
      store.notePassed(number, "missed", first, last);
      return true;
    }
    const earlier = last > first ? timeBefore(trigger, last) : null;
    if (earlier !== null) store.notePassed(number, "missed", first, earlier);
    store.addRun(number, last);
    return false;
  }

  function beginDue(atMost: number): void {
    for (const run of store.due()) {
      if (atWork >= atMost) return;
      try {
        begin(run);
      } catch (error) {
        // It stays due.
        if (isNotNow(error)) log.warn({ error }, "cron.notNow");
        else finish(run, notBegun(error));
      }
    }
  }

  /** Says the task's prompt in a conversation of its own. */
  function begin(run: DueRun): string {
    const job = store.findByNumber(run.job) as StoredJob;
    const conversationId =
      run.conversationId ??
      store.inOneStep(() => {
        const id = createConversation(job);
        store.giveConversation(run.number, id);
        return id;
      });
    const prompt = {
      text: job.prompt,
      files: [],
      origin: CRON_ORIGIN,
      alsoStore: () => store.begin(run.number),
    };
    const ended = liveConversation(conversationId).prompt(prompt);
    atWork += 1;
    onEvent("run_started", { cronId: job.id, conversationId });
    void ended.then((end) => {
      atWork -= 1;
      finish(run, outcomeOf(end));
      if (!isStopped) look(AT_WORK_AT_MOST);
    });
    return conversationId;
  }

  function finish(run: DueRun, { status, failure, isOurFault }: Outcome): void {
    const job = store.findByNumber(run.job);
    // The task was deleted meanwhile.
    if (!job) return;
    try {
      store.inOneStep(() => {
        store.finish(run.number, status, failure);
        if (status === "completed") store.update(job.number, { consecutiveFailures: 0 });
        if (status === "failed" && !isOurFault) noteFailure(job);
        store.closeSpent();
      });
    } catch (error) {
      log.error({ cron: job.id, error }, "cron.endNotSaved");
    }
    onEvent("run_finished", { cronId: job.id });
  }

  /** Of a task that is paused, failures tell who has paused it. */
  function noteFailure({ number, status, consecutiveFailures }: StoredJob): void {
    if (status !== "active") return;
    const failures = consecutiveFailures + 1;
    store.update(number, {
      consecutiveFailures: failures,
      ...(failures >= FAILURES_THAT_PAUSE && { status: "paused", nextRunAt: null }),
    });
  }

  return {
    /** To be called again and again. One more begins each time: those at work may take all night. */
    look: () => look(Math.max(AT_WORK_AT_MOST, atWork + 1)),
    /** What is due waits for the next start. */
    stop(): void {
      isStopped = true;
    },

    /** Runs the task now, whatever its times are, and answers the conversation. */
    beginNow(job: StoredJob): string {
      const run = store.addRun(job.number, Date.now());
      const due = { number: run as number, job: job.number, dueAt: Date.now(), conversationId: null };
      try {
        return begin(due);
      } catch (error) {
        finish(due, notBegun(error));
        throw error;
      }
    },

    /** Those that were going on when the last run of the program broke off, or have waited for their turn too long since. */
    endBroken: () =>
      store.inOneStep(() => {
        store.finishBroken(outcomeOf(SERVICE_STOPPED).failure as FailureWords);
        for (const { number, job, dueAt } of store.due()) {
          const { trigger } = store.findByNumber(job) as StoredJob;
          if (isTooLate(trigger, dueAt, Date.now())) store.finish(number, "missed");
        }
        store.closeSpent();
      }),
  };
}

function isTooLate({ type }: CronTrigger, dueAt: number, now: number): boolean {
  return now - dueAt > LATE_AT_MOST_MS[type];
}

/** The service can't store anything, or is being closed. */
function isNotNow(error: unknown): boolean {
  return error instanceof ServiceFailure && error.status === 503;
}

function notBegun(error: unknown): Outcome {
  return { status: "failed", failure: failureWords(error), isOurFault: isNotNow(error) };
}

interface Outcome {
  status: "completed" | "failed" | "cancelled";
  failure?: FailureWords;
  /** It tells nothing about the task. */
  isOurFault?: boolean;
}

function outcomeOf(end: TurnEnd): Outcome {
  if ("response" in end)
    return { status: end.response.stopReason === "cancelled" ? "cancelled" : "completed" };
  const { error, errorCode: code, errorValues: values } = end.failure;
  return { status: "failed", failure: { error, code, values }, isOurFault: end === SERVICE_STOPPED };
}
