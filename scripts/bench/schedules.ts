/*
 * Measures the processor time that stored tasks cost an idle service, and the delay with which a
 * due task starts. One service is filled through its API and stopped, then its home is started
 * again beside an empty service; the difference between the two is the cost of the tasks. Only
 * after that does the clock of the filled service move from hour to hour, so the jumps don't
 * disturb the idle measurement.
 */
import { readdirSync, readFileSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";
import type { CronRun, CronTrigger } from "#service-api/crons.ts";
import { clockAt, setClock } from "../../test/fixtures/moved-clock.ts";
import { startService, type TestService } from "../../test/fixtures/service.ts";
import type { Figure } from "./figure.ts";

const TASKS = 1000;
/** Long enough for the scheduler to look at the clock. */
const IDLE_S = 65;
const ROUNDS = 10;
const HOUR_MS = 60 * 60_000;
const TEN_OCLOCK = Date.parse("2027-01-13T10:00:00Z");
const CRONS = "/api/plugins/cron";

/** What a thousand tasks cost while none is due, and how late one begins that is. */
export async function schedules(): Promise<Figure[]> {
  const env = clockAt(TEN_OCLOCK - HOUR_MS / 2);
  const filled = await startService({ env });
  // Due in June at some minute past three, as 1 3 * 6 * for task 61, while the clock is set to
  // 09:30 on 13 January.
  for (let task = 0; task < TASKS; task++) await addTask(filled, `${task % 60} 3 * 6 *`);
  await filled.stop();
  const [bare, full] = await Promise.all([startService({ env }), startService({ env, home: filled.home })]);
  try {
    const [without, withTasks] = await Promise.all([bare, full].map(idleWork));
    return [
      {
        what: `Work of an idle service for ${TASKS} tasks, in a second`,
        measured: Math.max(0, (withTasks ?? Number.NaN) - (without ?? 0)),
        limit: 1,
        unit: "ms",
      },
      {
        what: "A task that is due begins after its minute",
        measured: await latestStart(full),
        limit: 1000,
        unit: "ms",
      },
    ];
  } finally {
    await Promise.all([bare.stop(), full.stop()]);
  }
}

async function addTask(service: TestService, expr: string): Promise<string> {
  const trigger: CronTrigger = { type: "cron", expr, tz: "UTC" };
  const task = { name: "Check", prompt: "say Checked", agentId: "stand-in", trigger };
  return (await service.call("POST", CRONS, task)).body.id;
}

/** How much of a second it computes, in milliseconds. */
async function idleWork({ process: { pid } }: TestService): Promise<number> {
  // What has been asked of it before is over by then.
  await pause(3000);
  const before = computed(pid);
  await pause(IDLE_S * 1000);
  return (computed(pid) - before) / IDLE_S;
}

function computed(pid: number | undefined): number {
  const threads = readdirSync(`/proc/${pid}/task`);
  // The first number of schedstat is the time the thread has spent on a processor, in nanoseconds.
  const nanoseconds = threads.map((thread) =>
    Number(readFileSync(`/proc/${pid}/task/${thread}/schedstat`, "utf8").split(" ")[0]),
  );
  return nanoseconds.reduce((sum, each) => sum + each, 0) / 1_000_000;
}

async function latestStart(service: TestService): Promise<number> {
  const id = await addTask(service, "0 * * * *");
  let latest = 0;
  for (let round = 0; round < ROUNDS; round++) {
    const dueAt = TEN_OCLOCK + round * HOUR_MS;
    // Round 0 sets 09:59:59.8 for a run due at 10:00, and each later round does the same an hour
    // on.
    setClock(service, dueAt - 200);
    // The scheduler looks at the clock when a task changes.
    await service.call("PATCH", `${CRONS}/${id}`, { name: `Round ${round}` });
    let run: CronRun | undefined;
    // The list may still be empty or begin with the last round's run, so the due time must match
    // too.
    while (run?.dueAt !== dueAt || run.status !== "completed") {
      await pause(20);
      [run] = (await service.call("GET", `${CRONS}/${id}/runs`)).body as CronRun[];
    }
    latest = Math.max(latest, (run.startedAt ?? Number.NaN) - dueAt);
  }
  return latest;
}
