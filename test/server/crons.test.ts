/** When scheduled prompts are said, and what becomes of those that can't be. The tests move the clock. */
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type CronInput, createCrons } from "#server/crons/crons.ts";
import { cronRoutes } from "#server/crons/routes.ts";
import { createCronStore } from "#server/crons/store.ts";
import { openDatabase } from "#server/database/database.ts";
import type { TurnEnd } from "#server/turns/turn-end.ts";
import type { CronJob } from "#service-api/crons.ts";
import { scratchFolder } from "../fixtures/service.ts";

/**
 * Only errors reach the console, so that a failing run of the scheduler shows in the test's
 * output.
 */
const log = { info() {}, warn() {}, error: (...told: unknown[]) => void console.error(...told) };
/**
 * The tests count on the scheduler looking at the clock at least this often: `jump` lets this much
 * time pass after it has moved the clock, so that a look falls within it.
 */
const LOOK_MS = 30_000;
const DONE: TurnEnd = { response: { stopReason: "end_turn" } };
const WRONG_KEY: TurnEnd = { failure: { stopReason: "error", error: "401 wrong key" }, status: "failed" };

// What isn't listed, such as setImmediate and nextTick, stays real, so the database can finish its
// work while the clock stands still.
beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] }));
afterEach(() => void vi.useRealTimers());

/** The scheduler on a database of its own. Its agent answers at once, with whatever `end` says. */
async function openCrons(now: string) {
  // The clock is set first, so that the database and the scheduler never see the real date.
  vi.setSystemTime(new Date(now));
  const database = await openDatabase({ file: join(scratchFolder(), "orvek.db"), log });
  const reefs = { id: "reefs", name: "Reefs", path: "/reefs" };
  // The functions below read this object anew at each call. A test can therefore change it while
  // the scheduler runs, and the next prompt meets the change.
  const world = {
    end: (): Promise<TurnEnd> => Promise.resolve(DONE),
    /** The times at which prompts were said. */
    said: [] as string[],
    projects: [reefs],
    agents: ["pi"],
  };
  const crons = createCrons({
    store: createCronStore(database),
    findProject: (id) => world.projects.find((project) => project.id === id),
    findProjectByFolder: (folder) => world.projects.find(({ path }) => path === folder),
    placeOf: () => ({ workspace: "" }),
    createConversation: () => ({ id: `c${world.said.length}` }),
    liveConversation: () => ({
      prompt({ alsoStore }) {
        // What the scheduler wants stored along with the prompt is run first, before the prompt
        // counts as said. A test that replaces `world.end` decides only how the turn ends, not
        // whether it began.
        alsoStore?.();
        world.said.push(shortTime(Date.now()));
        return world.end();
      },
    }),
    agentIds: () => world.agents,
    onEvent() {},
    log,
  });
  // Here each project is taken as known, so a refusal in the tests comes from another part of the
  // input.
  const routes = cronRoutes({ crons, agentIds: () => world.agents, isProject: () => true, log });
  // `more` is spread last, so a test can replace any field, even the trigger. Without a zone the
  // expression is read in UTC, which makes "0 9 * * *" the same nine as in the times below.
  const add = (expr: string, { tz = "UTC", ...more }: Partial<CronInput> & { tz?: string } = {}) => {
    const trigger = { type: "cron", expr, tz } as const;
    return crons.create({ name: "Check", prompt: "Check", agentId: "pi", trigger, ...more });
  };
  crons.start();
  return {
    crons,
    world,
    routes,
    add,
    // The cast hides that this is undefined while there are no tasks, which the last test relies
    // on. With several tasks it is the first of the list: the test with two single times reads the
    // second of them here, so it counts on the newest coming first.
    job: () => crons.list()[0] as CronJob,
    /** The clock goes on as it should. */
    pass: (until: string) => vi.advanceTimersByTimeAsync(Date.parse(until) - Date.now()),
    /** Nobody hears the time pass: the machine sleeps, or somebody sets the clock. */
    async jump(to: string) {
      // This changes only the date and fires no timer. The 30 seconds after it stay within the
      // same minute, so a prompt said after a jump to 09:04:00 is noted as 09:04.
      vi.setSystemTime(new Date(to));
      await vi.advanceTimersByTimeAsync(LOOK_MS);
    },
  };
}

/**
 * Cuts the ISO form down to the minute: 2026-12-01T09:00:30.000Z becomes 2026-12-01T09:00. The
 * times are in UTC, whatever the zone of the task.
 */
const shortTime = (time: number) => new Date(time).toISOString().slice(0, 16);

// The expected times are in UTC. Berlin has no 02:30 on 2027-03-28, since 02:00 becomes 03:00 at
// 01:00 UTC, which is when the task comes. On 2026-10-25 it has two, at 00:30 and 01:30 UTC, and
// only the first counts. Midnight of 31 July in Shanghai is 16:00 UTC on the 30th.
test.each([
  [
    "the time that spring leaves out comes after the gap",
    "30 2 * * *",
    "Europe/Berlin",
    "2027-03-28",
    ["01:00"],
  ],
  ["the time that autumn repeats comes once", "30 2 * * *", "Europe/Berlin", "2026-10-25", ["00:30"]],
  ["nine is nine, also after the change", "0 9 * * *", "America/New_York", "2026-11-01", ["14:00"]],
  ["several times a day each come once", "30 2,3 * * *", "Europe/Berlin", "2026-10-25", ["00:30", "02:30"]],
  ["a 31st waits for a month that has one", "0 0 31 * *", "Asia/Shanghai", "2026-06-29", []],
  ["and then comes on the clocks of its zone", "0 0 31 * *", "Asia/Shanghai", "2026-07-30", ["16:00"]],
])("%s", async (_what, expr, tz, day, times) => {
  const { crons, world, add, pass } = await openCrons(`${day}T00:00:00Z`);
  add(expr, { tz });
  // Ends a minute before the next UTC day, so that only times of `day` can be in the list.
  await pass(`${day}T23:59:00Z`);
  crons.stop();
  expect(world.said).toEqual(times.map((time) => `${day}T${time}`));
});

test("a week of sleep is told, not made up for; what has just passed is", async () => {
  const { world, add, job, pass, jump } = await openCrons("2026-12-01T08:00:00Z");
  add("0 9 * * *");
  // The jump leaps over eight nines. The latest of them is three hours old by now, too old for a
  // repeating task, so they become one record with the first and the last of them.
  await jump("2026-12-08T12:00:00Z");
  expect(world.said).toEqual([]);
  const [first, last] = [Date.parse("2026-12-01T09:00:00Z"), Date.parse("2026-12-08T09:00:00Z")];
  expect(job().lastMissed).toMatchObject({ status: "missed", dueAt: first, lastDueAt: last });
  // Nine is still a minute away here. The jump then lands four minutes after it, which is near
  // enough to say the prompt late.
  await pass("2026-12-09T08:59:00Z");
  await jump("2026-12-09T09:04:00Z");
  expect(world.said).toEqual(["2026-12-09T09:04"]);
  // The next time follows from the expression, not from the late start: it is nine again, not
  // 09:04.
  expect(job()).toMatchObject({
    nextRunAt: Date.parse("2026-12-10T09:00:00Z"),
    lastRun: { status: "completed" },
  });
});

test("a single time is made up for within a day, and told when it is too late", async () => {
  const { crons, world, job, jump } = await openCrons("2026-12-01T08:00:00Z");
  const once = { name: "Once", prompt: "Now", agentId: "pi" };
  const at = Date.parse("2026-12-01T09:00:00Z");
  // The turn is held open, so that the task can be looked at while it runs.
  const { promise, resolve } = Promise.withResolvers<TurnEnd>();
  world.end = () => promise;
  crons.create({ ...once, trigger: { type: "once", at } });
  // 23 hours late, which is within the day that a single time is given. A repeating task would
  // have missed it.
  await jump("2026-12-02T08:00:00Z");
  expect(world.said).toEqual(["2026-12-02T08:00"]);
  expect(job()).toMatchObject({ status: "active", running: true });
  resolve(DONE);
  // Moves no time, but lets the promises that wait for the end of the turn go on, so that the
  // result is stored before it is read.
  await vi.advanceTimersByTimeAsync(0);
  expect(job()).toMatchObject({
    status: "done",
    nextRunAt: null,
    lastRun: { status: "completed", dueAt: at },
  });
  // The clock stands at 08:00:30 on that day, so the time still lies ahead and is accepted. The
  // jump then makes it two days late.
  crons.create({ ...once, trigger: { type: "once", at: Date.parse("2026-12-02T09:00:00Z") } });
  await jump("2026-12-04T09:00:00Z");
  expect(world.said).toHaveLength(1);
  expect(job()).toMatchObject({ status: "done", lastMissed: { status: "missed" } });
});

test("a clock that is set back and forth neither repeats a time nor loses one", async () => {
  const { world, add, job, pass, jump } = await openCrons("2026-12-01T08:00:00Z");
  add("0 9 * * *");
  await pass("2026-12-01T09:30:00Z");
  // Nine comes a second time between here and 09:10, but its run is already behind it.
  await jump("2026-12-01T08:30:00Z");
  await pass("2026-12-01T09:10:00Z");
  expect(world.said).toEqual(["2026-12-01T09:00"]);
  // Somebody has mistaken the year for a while.
  await jump("2027-12-01T12:00:00Z");
  // Had the next time stayed in 2027, the task would be silent for a year. It has to be worked out
  // again once the clock is back.
  await jump("2026-12-01T12:00:00Z");
  expect(job().nextRunAt).toBe(Date.parse("2026-12-02T09:00:00Z"));
  await pass("2026-12-03T12:00:00Z");
  expect(world.said).toEqual(["2026-12-01T09:00", "2026-12-02T09:00", "2026-12-03T09:00"]);
});

test("while a run goes on the next ones are skipped, and told", async () => {
  const { crons, world, add, job, pass } = await openCrons("2026-12-01T08:59:00Z");
  const { promise, resolve } = Promise.withResolvers<TurnEnd>();
  world.end = () => promise;
  const { id } = add("* * * * *");
  // The run of 09:00 is still open, so 09:01, 09:02 and 09:03 are skipped. They share one record,
  // from the first to the last.
  await pass("2026-12-01T09:03:30Z");
  expect(world.said).toEqual(["2026-12-01T09:00"]);
  const [first, last] = [Date.parse("2026-12-01T09:01:00Z"), Date.parse("2026-12-01T09:03:00Z")];
  expect(job()).toMatchObject({
    running: true,
    lastMissed: { status: "skipped", dueAt: first, lastDueAt: last },
  });
  // A start by hand obeys the same rule, and is told so by an exception instead of a record.
  expect(() => crons.trigger(id)).toThrow("running already");
  // `world.end` goes on giving this same promise, now settled, so the run of 09:04 ends at once.
  resolve(DONE);
  await pass("2026-12-01T09:04:30Z");
  expect(world.said).toEqual(["2026-12-01T09:00", "2026-12-01T09:04"]);
  expect(job()).toMatchObject({ running: false, lastRun: { status: "completed" } });
});

test("of many tasks with the same time a few run at once, each once, and none waits for those that take all night", async () => {
  const { crons, world, add, pass } = await openCrons("2026-12-01T08:59:00Z");
  const ends: (() => void)[] = [];
  // Each prompt leaves a function here that ends its turn, in the order in which the prompts were
  // said.
  world.end = () => new Promise((resolve) => ends.push(() => resolve(DONE)));
  // Reversed, the list begins with the task that was added last. It is expected to be waiting
  // still when it is paused below.
  const [paused] = Array.from({ length: 20 }, () => add("0 9 * * *")).reverse();
  await pass("2026-12-01T09:00:01Z");
  const atOnce = world.said.length;
  expect(atOnce).toBeLessThan(6);
  // One turn ends, and exactly one waiting task takes its place.
  ends.shift()?.();
  await vi.advanceTimersByTimeAsync(0);
  expect(world.said).toHaveLength(atOnce + 1);
  // No other turn has ended in this minute, and yet more prompts are said: runs that take long
  // stop holding up the rest. The upper bound shows that the others don't all start together.
  await pass("2026-12-01T09:01:01Z");
  expect(world.said.length).toBeGreaterThan(atOnce + 1);
  expect(world.said.length).toBeLessThan(atOnce + 5);

  crons.pause(paused?.id ?? "");
  // Each end lets another task start, which adds to `ends` while the loop runs. The wait of no
  // time has to come before the next shift, or the loop would find the list empty too early.
  for (let end = ends.shift(); end; end = ends.shift()) {
    end();
    await vi.advanceTimersByTimeAsync(0);
  }
  // Twenty were added, and the paused one never gets its turn.
  expect(world.said).toHaveLength(19);
  expect(crons.list().filter(({ lastRun }) => lastRun?.status === "completed")).toHaveLength(19);
});

test.each([
  ["a moment later", "2026-12-01T09:03:00Z", "running"],
  ["too late", "2026-12-02T08:00:00Z", "missed"],
])(
  "what still waits for its turn when the program ends, and is back %s, is then %s",
  async (_when, back, status) => {
    const { crons, world, add, pass } = await openCrons("2026-12-01T08:59:00Z");
    // No turn ever ends, so the places stay taken. With six tasks, and fewer than six at once, at
    // least one has to wait.
    world.end = () => new Promise(() => {});
    const ids = Array.from({ length: 6 }, () => add("0 9 * * *").id);
    await pass("2026-12-01T09:00:01Z");
    // Tasks start in the order in which they were added, so with n prompts said the one at index n
    // is the first that waits.
    const waiting = ids[world.said.length] ?? "";
    expect(crons.runs(waiting)).toMatchObject([{ status: "due" }]);
    crons.stop();
    // The clock moves while nothing is running, and `start` alone has to decide: three minutes
    // late is made up for, 23 hours late is not. The state is read without letting time pass.
    vi.setSystemTime(new Date(back));
    crons.start();
    expect(crons.runs(waiting)).toMatchObject([{ status }]);
  },
);

type World = Awaited<ReturnType<typeof openCrons>>["world"];

// Both objects are laid over `world` with Object.assign, so each names only what it changes.
test.each<[string, RegExp, Partial<World>, Partial<World>]>([
  [
    "its project is deleted",
    /project no longer exists/,
    { projects: [] },
    // A project that is added again has another id.
    { projects: [{ id: "new", name: "Reefs", path: "/reefs" }] },
  ],
  ["its agent is gone", /agent no longer exists/, { agents: [] }, { agents: ["pi"] }],
  ["the key is wrong", /wrong key/, { end: async () => WRONG_KEY }, { end: async () => DONE }],
])(
  "when %s, the task says so, and pauses at the third time; mended, it goes on",
  async (_when, reason, damage, mend) => {
    const { crons, world, add, job, pass } = await openCrons("2026-12-01T08:00:00Z");
    const { id } = add("0 9 * * *", { workspaceId: "reefs" });
    const failed = (times: number) => ({
      consecutiveFailures: times,
      lastRun: { status: "failed", error: expect.stringMatching(reason) },
    });
    // This is called in all three rows. The mended project of the first row can't be found by the
    // id "reefs" any more, only by its folder, which is why the path is told along with the id.
    crons.noteProjectDeleted({ id: "reefs", path: "/reefs" });
    Object.assign(world, damage);
    // Passes the nines of 1 and 2 December: two failures, one short of the pause.
    await pass("2026-12-02T12:00:00Z");
    expect(job()).toMatchObject({ status: "active", ...failed(2) });
    Object.assign(world, mend);
    // One good run sets the count back to zero, so the failures before it don't add to those that
    // follow.
    await pass("2026-12-03T12:00:00Z");
    expect(job()).toMatchObject({
      status: "active",
      consecutiveFailures: 0,
      lastRun: { status: "completed" },
    });

    Object.assign(world, damage);
    // The 4th, 5th and 6th fail and the third of them pauses the task. Nine on the 7th passes
    // without a try, so the count stays at three.
    await pass("2026-12-07T12:00:00Z");
    expect(job()).toMatchObject({ status: "paused", nextRunAt: null, ...failed(3) });
    Object.assign(world, mend);
    crons.resume(id);
    await pass("2026-12-08T12:00:00Z");
    expect(job()).toMatchObject({
      status: "active",
      consecutiveFailures: 0,
      lastRun: { status: "completed" },
    });
  },
);

// The clock stands at 1 December, so 30 November has passed by a day. "0 0 31 2 *" is well formed,
// but would wait for a 31 February forever.
test.each([
  [{ type: "cron", expr: "0 0 9 * * *", tz: "UTC" }, /trigger\.expr: .* 5 fields/],
  [{ type: "cron", expr: "@daily", tz: "UTC" }, /trigger\.expr: .* 5 fields/],
  [{ type: "cron", expr: "0 0 31 2 *", tz: "UTC" }, /trigger\.expr: There is no such day/],
  [{ type: "cron", expr: "0 25 * * *", tz: "UTC" }, /trigger\.expr: "25" is no hour/],
  [{ type: "cron", expr: "0 9 * * *", tz: "Mars/Olympus" }, /trigger\.tz: .* time zone/],
  [{ type: "once", at: Date.parse("2026-11-30") }, /trigger\.at: 2026-11-30.* has passed/],
])("%j is refused with the reason", async (trigger, reason) => {
  const { routes, job } = await openCrons("2026-12-01T08:00:00Z");
  const body = JSON.stringify({ name: "Check", prompt: "Check", agentId: "pi", trigger });
  const answer = await routes.request("/", { method: "POST", body });
  expect(answer.status).toBe(400);
  expect((await answer.json()).error).toMatch(reason);
  // A refusal leaves no task behind.
  expect(job()).toBeUndefined();
});
