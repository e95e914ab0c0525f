/** A real agent sets up a task for later, and does it when its time has come. */
import { expect, test, vi } from "vitest";
import type { CronJob, CronRun } from "#service-api/crons.ts";
import { openConversation, startServiceWithAgents } from "../fixtures/agents-service.ts";
import { clockAt, setClock } from "../fixtures/moved-clock.ts";

const EARLY = Date.parse("2027-01-13T07:20:00Z");
const NINE_IN_BERLIN = Date.parse("2027-01-13T08:00:00Z");
const CRONS = "/api/plugins/cron";

test("what an agent has scheduled is said in a conversation of its own, and a wrong key is told", async () => {
  const { service, model, stop } = await startServiceWithAgents(clockAt(EARLY));
  // Takes the first job in the list, so the test holds only while the agent has created exactly
  // one.
  const job = async () => (await service.call("GET", CRONS)).body[0] as CronJob;
  // Asks again until the assertion stops throwing, then hands back the run from that same answer.
  // Each wait below is for a status that differs from the run before it, so an old result cannot
  // satisfy it.
  const lastRun = (status: CronRun["status"]) =>
    vi.waitFor(async () => {
      const { lastRun } = await job();
      expect(lastRun?.status).toBe(status);
      return lastRun;
    });

  const { say } = await openConversation(service, "claude-code");
  const task = { name: "Morning", prompt: "Hello there", cron_expr: "0 9 * * *", tz: "Europe/Berlin" };
  await say(`Call mcp__orvek-cron__cron_create ${JSON.stringify(task)}`);
  const { id, ...created } = await job();
  // In January Berlin is an hour ahead of UTC. The clock stands at 07:20Z, which is 08:20 there,
  // so the next nine o'clock is the same day's, at 08:00Z.
  expect(created).toMatchObject({ agentId: "claude-code", status: "active", nextRunAt: NINE_IN_BERLIN });

  setClock(service, NINE_IN_BERLIN);
  // The scheduler looks at the clock when a task changes.
  await service.call("PATCH", `${CRONS}/${id}`, { name: "Good morning" });
  const done = await lastRun("completed");
  const { body } = await service.call("GET", `/api/conversations/${done?.conversationId}/messages`);
  expect(body).toMatchObject([
    { type: "user", content: "Hello there", origin: "plugin:cron" },
    { type: "assistant", status: "completed" },
  ]);

  model.options.key = "another";
  await service.call("POST", `${CRONS}/${id}/trigger`);
  expect((await lastRun("failed"))?.error).toContain("is not valid");
  model.options.key = "practice-key";
  await service.call("POST", `${CRONS}/${id}/trigger`);
  await lastRun("completed");
  // One failure lies between two completed runs. The task is still active after it, and the later
  // success has brought the count back to 0.
  expect(await job()).toMatchObject({ status: "active", consecutiveFailures: 0 });
  await stop();
});
