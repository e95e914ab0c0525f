/*
 * Kills the service around the minute at which an hourly task is due, starts it again and checks
 * that the hour has one conversation with one prompt. The clock of the service is moved, so no
 * real hour has to pass. Task and home folder are the same in all rounds, so the number of
 * conversations grows by one with each.
 */
import { setTimeout as pause } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import type { Conversation } from "#service-api/conversations.ts";
import type { CronRun } from "#service-api/crons.ts";
import { clockAt, setClock } from "../fixtures/moved-clock.ts";
import { scratchFolder, startService } from "../fixtures/service.ts";

const HOUR_MS = 60 * 60_000;
const TEN_OCLOCK = Date.parse("2027-01-13T10:00:00Z");
const ROUNDS = 8;
/** From well before the minute, when nothing is due, to well after it, when the agent is at work. */
const FIRST_KILL_MS = -24;
/**
 * With eight rounds the kills fall at -24, -14, -4, 6, 16, 26, 36 and 46 ms around the due time.
 */
const STEP_MS = 10;
const LEAD_MS = 250;

test("killed before, at and after the minute, it says each prompt exactly once", async () => {
  const home = scratchFolder();
  // Half past nine, so the first time the task is due is ten o'clock.
  let service = await startService({ home, env: clockAt(TEN_OCLOCK - HOUR_MS / 2) });
  const address = "/api/plugins/cron";
  const trigger = { type: "cron", expr: "0 * * * *", tz: "UTC" };
  const task = { name: "Hourly", prompt: "silence", agentId: "stand-in", trigger };
  const { id } = (await service.call("POST", address, task)).body;

  for (let round = 0; round < ROUNDS; round++) {
    const dueAt = TEN_OCLOCK + round * HOUR_MS;
    setClock(service, dueAt - LEAD_MS);
    // Counted from before the request, so that its duration doesn't delay the kill: 226 ms in the
    // first round, 24 ms ahead of the minute.
    const killed = pause(LEAD_MS + FIRST_KILL_MS + round * STEP_MS);
    // The scheduler looks at the clock when a task changes.
    await service.call("PATCH", `${address}/${id}`, { name: `Round ${round}` });
    await killed;
    await service.stop("SIGKILL");

    // One second late: a run that was missed or cut off has to be made up for now.
    service = await startService({ home, env: clockAt(dueAt + 1000) });
    // The run may be listed before it has its conversation, so the wait lasts until both are
    // there.
    const [run] = await vi.waitFor(async () => {
      const { body } = await service.call("GET", `${address}/${id}/runs`);
      expect(body[0]).toMatchObject({
        dueAt,
        conversationId: expect.any(String),
        startedAt: expect.any(Number),
      });
      return body as CronRun[];
    });
    const { items } = (await service.call("GET", "/api/conversations?limit=100")).body;
    // One for each hour so far; a prompt given twice in separate conversations would show here,
    // and one given twice in the same conversation below.
    expect(items.filter(({ extra }: Conversation) => extra.cronId === id)).toHaveLength(round + 1);
    const { body: messages } = await service.call(
      "GET",
      `/api/conversations/${run?.conversationId}/messages`,
    );
    expect(messages.filter(({ type }: { type: string }) => type === "user")).toHaveLength(1);
    // The prompt `silence` keeps the agent busy, so a run that is still going is cancelled and the
    // next round begins with none at work.
    if (run?.status === "running") {
      await service.call("POST", `/api/conversations/${run.conversationId}/cancel`);
      await vi.waitFor(async () => {
        const { body } = await service.call("GET", `${address}/${id}/runs`);
        expect(body[0].status).toBe("cancelled");
      });
    }
  }
  await service.stop();
});
