/** Agents work on the platform: they sign in, find their way, and run a job. */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openConversation, startServiceWithAgents } from "../fixtures/agents-service.ts";
import type { TestService } from "../fixtures/service.ts";
import { type StandInPlatform, startPlatform } from "../stand-ins/platform.ts";

let platform: StandInPlatform;
let service: TestService;
let stop: () => Promise<void>;
beforeAll(async () => {
  platform = await startPlatform();
  ({ service, stop } = await startServiceWithAgents());
  await service.call("POST", "/api/plugins/vantrel/enable");
});
afterAll(async () => {
  await stop();
  await platform.close();
});

test.each(["claude-code", "opencode", "pi"])(
  "%s signs in and uses the new tools in the same turn",
  async (backend) => {
    const { say } = await openConversation(service, backend);
    const login = { backend_base_url: platform.cloudUrl, username: "practice", password: "practice" };
    const answer = await say(`Call vantrel_login ${JSON.stringify(login)}, then call context_current {}`);
    expect(answer).toContain("space-main");
    await say("Call vantrel_logout {}");
  },
);
