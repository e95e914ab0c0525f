/** Agents set up tasks for later. */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { CronJob } from "#service-api/crons.ts";
import { openConversation, startServiceWithAgents } from "../fixtures/agents-service.ts";
import { clockAt, setClock } from "../fixtures/moved-clock.ts";
import type { TestService } from "../fixtures/service.ts";

const NIGHT = Date.parse("2027-01-13T07:20:00Z");
const MORNING = Date.parse("2027-01-13T08:00:00Z");
const CRONS = "/api/plugins/cron";

let service: TestService;
let stop: () => Promise<void>;
beforeAll(async () => {
  ({ service, stop } = await startServiceWithAgents(clockAt(NIGHT)));
});
afterAll(() => stop());

test.each([
  ["claude-code", "mcp__orvek-cron__cron_create"],
  ["opencode", "orvek-cron_cron_create"],
  ["pi", "mcp__orvek_cron__cron_create"],
])("%s sets up a task, which runs when its time has come", async (backend, tool) => {
  setClock(service, NIGHT);
  const { say } = await openConversation(service, backend);
  const input = { name: "Morning", prompt: "What did I say?", cron_expr: "0 9 * * *", tz: "Europe/Berlin" };
  await say(`Call ${tool} ${JSON.stringify(input)}`);
  const list = async () => (await service.call("GET", CRONS)).body as CronJob[];
  const [job] = await list();
  expect(job).toMatchObject({ name: "Morning", agentId: backend, status: "active", nextRunAt: MORNING });
  setClock(service, MORNING);
  await service.call("PATCH", `${CRONS}/${job?.id}`, { name: "Good morning" });
  const run = await vi.waitFor(async () => {
    const { lastRun } = (await list())[0] as CronJob;
    expect(lastRun?.status).toBe("completed");
    return lastRun;
  });
  const { body } = await service.call("GET", `/api/conversations/${run?.conversationId}/messages`);
  expect(body[0]).toMatchObject({ type: "user", content: "What did I say?", origin: "plugin:cron" });
});
