/*
 * Keeps tasks and their runs in the tables cron_jobs and cron_runs and translates between rows and
 * objects; triggers and failures are stored as JSON. A run enters as due, becomes running and ends
 * with an outcome, while times without a run are entered as missed or skipped. An active task with
 * neither a next time nor an open run is marked done by closeSpent. Callers that need several
 * writes kept together wrap them in inOneStep.
 */
import { randomUUID } from "node:crypto";
import type { CronJob, CronRun, CronTrigger } from "#service-api/crons.ts";
import type { FailureWords } from "#service-api/failures.ts";
import type { Database } from "../database/database.ts";

export type CronStore = ReturnType<typeof createCronStore>;

/** A task as it is kept; `number` is its short name within the database. */
export interface StoredJob extends Pick<CronJob, "id" | "name" | "prompt" | "agentId" | "status"> {
  number: number;
  trigger: CronTrigger;
  workspaceId: string | null;
  folder: string | null;
  consecutiveFailures: number;
  nextRunAt: number | null;
  reckonedAt: number;
}

/**
 * Status and failures are left to the table's defaults. createdBy is written but isn't among the
 * columns read back.
 */
export type NewJob = Omit<StoredJob, "number" | "id" | "status" | "consecutiveFailures"> & {
  createdBy: string;
};
type ChangeableField =
  | "name"
  | "prompt"
  | "trigger"
  | "workspaceId"
  | "folder"
  | "status"
  | "consecutiveFailures"
  | "nextRunAt"
  | "reckonedAt";

/** A time that has come and whose prompt hasn't been said yet. */
export interface DueRun {
  number: number;
  job: number;
  dueAt: number;
  /** Made for it before the program broke off. */
  conversationId: string | null;
}

type Outcome = Extract<CronRun["status"], "completed" | "failed" | "cancelled" | "missed">;

/** Of each task. */
const RUNS_KEPT = 100;

/**
 * Serves reading and writing: JOB makes its aliases from it, and update takes its column names
 * from it, so a new changeable field needs an entry here.
 */
const COLUMNS: Record<ChangeableField, string> = {
  name: "name",
  prompt: "prompt",
  trigger: "schedule",
  workspaceId: "workspace_id",
  folder: "folder",
  status: "status",
  consecutiveFailures: "failures",
  nextRunAt: "next_run_at",
  reckonedAt: "reckoned_at",
};
/**
 * The pairs come out as, for example, schedule AS "trigger"; the quotes let an SQL keyword serve
 * as a name.
 */
const JOB = `number, id, agent_id AS agentId,
  ${Object.entries(COLUMNS)
    .map(([field, column]) => `${column} AS "${field}"`)
    .join(", ")}`;
const RUN = `id, status, due_at AS dueAt, last_due_at AS lastDueAt, started_at AS startedAt,
  finished_at AS finishedAt, conversation_id AS conversationId, failure`;

type JobRow = Omit<StoredJob, "trigger"> & { trigger: string };
type RunRow = { [Field in keyof CronRun]-?: CronRun[Field] | null } & { failure: string | null };

export function createCronStore(database: Database) {
  const all = database.prepare<[], JobRow>(`SELECT ${JOB} FROM cron_jobs ORDER BY number DESC`);
  const byId = database.prepare<[string], JobRow>(`SELECT ${JOB} FROM cron_jobs WHERE id = ?`);
  const byNumber = database.prepare<[number], JobRow>(`SELECT ${JOB} FROM cron_jobs WHERE number = ?`);
  // A reckoning later than now shows that the clock was set back. Reckoned at 1000 for 1600, with
  // now at 500, the task is picked although 1600 hasn't come, so that its next time can be
  // reckoned anew.
  const whoseTimeHasCome = database.prepare<{ now: number }, JobRow>(
    `SELECT ${JOB} FROM cron_jobs
     WHERE next_run_at IS NOT NULL AND (next_run_at <= @now OR reckoned_at > @now) ORDER BY next_run_at, number`,
  );
  // min over no rows, or over nulls alone, still gives one row, which holds null.
  const nextTime = database.prepare<[], number | null>("SELECT min(next_run_at) FROM cron_jobs").pluck();
  const insert = database.prepare(
    `INSERT INTO cron_jobs
       (id, name, prompt, schedule, agent_id, workspace_id, folder, created_by, next_run_at, reckoned_at)
     VALUES (@id, @name, @prompt, @trigger, @agentId, @workspaceId, @folder, @createdBy, @nextRunAt, @reckonedAt)`,
  );
  // A paused task has no next time either, but its status keeps it out. A due or running run holds
  // the task open until it has ended.
  const closeSpent = database.prepare(
    `UPDATE cron_jobs SET status = 'done'
     WHERE next_run_at IS NULL AND status = 'active' AND NOT EXISTS
       (SELECT 1 FROM cron_runs WHERE job = cron_jobs.number AND status IN ('due', 'running'))`,
  );
  const remove = database.prepare("DELETE FROM cron_jobs WHERE number = ?");
  // workspace_id stays, so the project can still be looked up by id first and by folder after
  // that.
  const leaveProject = database.prepare("UPDATE cron_jobs SET folder = ? WHERE workspace_id = ?");

  // A time that was only noted as missed can come again when the clock is set back; one that was used can't.
  const addRun = database
    .prepare(
      `INSERT INTO cron_runs (id, job, due_at, status) VALUES (?, ?, ?, 'due')
     ON CONFLICT (job, due_at) DO UPDATE SET status = 'due', last_due_at = NULL
       WHERE status IN ('missed', 'skipped')
     RETURNING number`,
    )
    .pluck();
  const notePassed = database.prepare(
    `INSERT OR IGNORE INTO cron_runs (id, job, due_at, last_due_at, status) VALUES (?, ?, ?, ?, ?)`,
  );
  // latestMissed sees just these two entries, so a passed time is shown while it is the newest or
  // second newest and not after.
  const latestEntries = database.prepare<[number], RunRow & { number: number }>(
    `SELECT number, ${RUN} FROM cron_runs WHERE job = ? ORDER BY number DESC LIMIT 2`,
  );
  const latestRun = database.prepare<[number], RunRow>(
    `SELECT ${RUN} FROM cron_runs WHERE job = ? AND status NOT IN ('missed', 'skipped')
     ORDER BY number DESC LIMIT 1`,
  );
  const prolong = database.prepare("UPDATE cron_runs SET last_due_at = ? WHERE number = ?");
  const runs = database.prepare<[number], RunRow>(
    `SELECT ${RUN} FROM cron_runs WHERE job = ? ORDER BY number DESC`,
  );
  // Due counts as running, so a task whose run still waits for its turn doesn't get a second one.
  const isRunning = database.prepare<[number]>(
    "SELECT 1 FROM cron_runs WHERE job = ? AND status IN ('due', 'running') LIMIT 1",
  );
  const due = database.prepare<[], DueRun>(
    `SELECT number, job, due_at AS dueAt, conversation_id AS conversationId FROM cron_runs
     WHERE status = 'due' ORDER BY due_at, number`,
  );
  const giveConversation = database.prepare("UPDATE cron_runs SET conversation_id = ? WHERE number = ?");
  const begin = database.prepare("UPDATE cron_runs SET status = 'running', started_at = ? WHERE number = ?");
  const finish = database.prepare(
    "UPDATE cron_runs SET status = ?, failure = ?, finished_at = ? WHERE number = ?",
  );
  const withdrawDue = database.prepare("DELETE FROM cron_runs WHERE job = ? AND status = 'due'");
  const finishBroken = database.prepare(
    "UPDATE cron_runs SET status = 'failed', failure = ?, finished_at = ? WHERE status = 'running'",
  );
  // The 101st newest entry and those before it go: with numbers 1 to 103, OFFSET 100 picks 3, and
  // 100 entries stay. With 100 or fewer the subquery is null and nothing is deleted. Open runs are
  // spared whatever their age.
  const forgetOld = database.prepare(
    `DELETE FROM cron_runs WHERE job = @job AND status NOT IN ('due', 'running') AND number <=
       (SELECT number FROM cron_runs WHERE job = @job ORDER BY number DESC LIMIT 1 OFFSET ${RUNS_KEPT})`,
  );

  return {
    /** All that is written within is kept together or not at all. */
    inOneStep: <T>(write: () => T): T => database.transaction(write)(),

    all: () => all.all().map(toJob),
    find: (id: string) => optional(byId.get(id), toJob),
    findByNumber: (number: number) => optional(byNumber.get(number), toJob),
    /** Also those whose next time was reckoned before the clock was set back. */
    whoseTimeHasCome: (now: number) => whoseTimeHasCome.all({ now }).map(toJob),
    nextTime: () => nextTime.get() ?? undefined,

    insert(job: NewJob): StoredJob {
      const id = randomUUID();
      insert.run({ ...job, id, trigger: JSON.stringify(job.trigger) });
      return toJob(byId.get(id) as JobRow);
    },
    update(number: number, patch: Partial<Pick<StoredJob, ChangeableField>>): void {
      const fields = Object.keys(patch) as ChangeableField[];
      // An empty SET list would be invalid SQL.
      if (fields.length === 0) return;
      const values = { ...patch, ...(patch.trigger && { trigger: JSON.stringify(patch.trigger) }) };
      const changes = fields.map((field) => `${COLUMNS[field]} = @${field}`).join(", ");
      database.prepare(`UPDATE cron_jobs SET ${changes} WHERE number = @number`).run({ ...values, number });
    },
    /** Tasks without a time to come are done when nothing of them runs any more. */
    closeSpent: () => void closeSpent.run(),
    remove: (number: number) => void remove.run(number),
    /** Notes for the tasks of a project where that was. */
    leaveProject: (workspaceId: string, folder: string) => void leaveProject.run(folder, workspaceId),

    /** Undefined when this time has had its run. */
    addRun(job: number, dueAt: number): number | undefined {
      // Clears before it adds, so 101 entries may remain. If this time already has a run, the
      // upsert's WHERE fails, no row comes back and the answer is undefined. A missed or skipped
      // entry becomes the due run and keeps its id and number.
      forgetOld.run({ job });
      return addRun.get(randomUUID(), job, dueAt) as number | undefined;
    },
    /** Times that had no run. Many in a row make one entry. */
    notePassed(job: number, status: "missed" | "skipped", first: number, last: number): void {
      // If the newest entry has the same status, it is stretched and first is dropped: missed at
      // 10:00, then from 11:00 to 12:00, leaves one entry from 10:00 to 12:00. A run in between,
      // or the other status, leads to a new entry.
      const latest = latestEntries.get(job);
      if (latest?.status === status) prolong.run(last, latest.number);
      else notePassed.run(randomUUID(), job, first, last > first ? last : null, status);
      forgetOld.run({ job });
    },
    latestRun: (job: number) => optional(latestRun.get(job), toRun),
    latestMissed: (job: number) => latestEntries.all(job).map(toRun).find(isPassed),
    runs: (job: number) => runs.all(job).map(toRun),
    isRunning: (job: number) => isRunning.get(job) !== undefined,

    due: () => due.all(),
    giveConversation: (run: number, conversationId: string) => void giveConversation.run(conversationId, run),
    begin: (run: number) => void begin.run(Date.now(), run),
    finish: (run: number, outcome: Outcome, failure?: FailureWords) =>
      void finish.run(outcome, failure ? JSON.stringify(failure) : null, Date.now(), run),
    /** As if its time had never come. */
    withdrawDue: (job: number) => void withdrawDue.run(job),
    // Reaches the running entries of all tasks, so it must be called before this process has begun
    // a run itself.
    finishBroken: (failure: FailureWords) => void finishBroken.run(JSON.stringify(failure), Date.now()),
  };
}

function isPassed({ status }: CronRun): boolean {
  return status === "missed" || status === "skipped";
}

function optional<From, To>(row: From | undefined, read: (row: From) => To): To | undefined {
  return row && read(row);
}

function toJob({ trigger, ...job }: JobRow): StoredJob {
  return { ...job, trigger: JSON.parse(trigger) };
}

function toRun({
  id,
  status,
  dueAt,
  lastDueAt,
  startedAt,
  finishedAt,
  conversationId,
  failure,
}: RunRow): CronRun {
  // A null lastDueAt, conversationId or failure leaves its field out, while startedAt and
  // finishedAt stay as null. The fields of the stored failure are laid flat into the run.
  return {
    id: id as string,
    status: status as CronRun["status"],
    dueAt: dueAt as number,
    ...(lastDueAt && { lastDueAt }),
    startedAt,
    finishedAt,
    ...(conversationId && { conversationId }),
    ...(failure && (JSON.parse(failure) as FailureWords)),
  };
}
