/** When scheduled prompts are said. The tests move the clock. */
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type CronInput, createCrons } from "#server/crons/crons.ts";
import { createCronStore } from "#server/crons/store.ts";
import { openDatabase } from "#server/database/database.ts";
import type { TurnEnd } from "#server/turns/turn-end.ts";
import { scratchFolder } from "../fixtures/service.ts";

const log = { info() {}, warn() {}, error: (...told: unknown[]) => void console.error(...told) };
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DONE: TurnEnd = { response: { stopReason: "end_turn" } };

beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] }));
afterEach(() => void vi.useRealTimers());

/** The runtime on a database of its own. Its agent answers at once, with whatever `end` says. */
async function openCrons() {
  const database = await openDatabase({ file: join(scratchFolder(), "orvek.db"), log });
  const world = {
    end: () => Promise.resolve(DONE),
    /** When a prompt was said. */
    said: [] as string[],
    projects: new Map([["reefs", { id: "reefs", name: "Reefs", path: "/reefs" }]]),
    agents: ["pi"],
  };
  const crons = createCrons({
    store: createCronStore(database),
    findProject: (id) => world.projects.get(id),
    findProjectByFolder: (folder) => [...world.projects.values()].find(({ path }) => path === folder),
    placeOf: () => ({ workspace: "" }),
    createConversation: () => ({ id: `c${world.said.length}` }),
    liveConversation: () => ({
      prompt({ alsoStore }) {
        alsoStore?.();
        world.said.push(new Date().toISOString().slice(0, 16));
        return world.end();
      },
    }),
    agentIds: () => world.agents,
    onEvent() {},
    log,
  });
  const add = (expr: string, tz = "UTC", more: Partial<CronInput> = {}) =>
    crons.create({
      name: "Check",
      prompt: "Check",
      agentId: "pi",
      trigger: { type: "cron", expr, tz },
      ...more,
    });
  return { crons, world, add, job: () => crons.list()[0] };
}

const at = (time: string) => vi.setSystemTime(new Date(time));

test.each([
  [
    "the time that spring leaves out",
    "30 2 * * *",
    "Europe/Berlin",
    "2027-03-27T12:00Z",
    48,
    ["2027-03-28T01:00", "2027-03-29T00:30"],
  ],
  [
    "the time that autumn repeats",
    "30 2 * * *",
    "Europe/Berlin",
    "2026-10-24T12:00Z",
    48,
    ["2026-10-25T00:30", "2026-10-26T01:30"],
  ],
  [
    "nine o'clock after the change",
    "0 9 * * *",
    "America/New_York",
    "2026-10-31T12:00Z",
    48,
    ["2026-10-31T13:00", "2026-11-01T14:00"],
  ],
  [
    "a 31st where there is one",
    "0 0 31 * *",
    "Asia/Shanghai",
    "2026-04-01T00:00Z",
    24 * 100,
    ["2026-05-30T16:00"],
  ],
])("%s", async (_what, expr, tz, from, hours, expected) => {
  at(from);
  const { crons, world, add } = await openCrons();
  add(expr, tz);
  crons.start();
  await vi.advanceTimersByTimeAsync(hours * HOUR);
  crons.stop();
  expect(world.said).toEqual(expected);
});
