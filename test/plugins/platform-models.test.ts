/** Servings on the platform are models for real agents, as long as the user is signed in. */
import { spawnSync } from "node:child_process";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openConversation, startServiceWithAgents } from "../fixtures/agents-service.ts";
import { type StandInPlatform, startPlatform } from "../stand-ins/platform.ts";

const KEY = "key-of-the-account";
let platform: StandInPlatform;
let agents: Awaited<ReturnType<typeof startServiceWithAgents>>;
// The agents come first because the platform needs the address of their model, to which it passes
// on what its servings are asked.
beforeAll(async () => {
  agents = await startServiceWithAgents();
  platform = await startPlatform({ modelUrl: agents.model.url });
  const home = { workspace_id: "space-main", project_id: "project-a" };
  platform.records.create("key", { name: "mine", value: KEY }, "user-1");
  platform.records.create("serving", { ...home, inference_serving_id: "s1", name: "corals-7b" }, "user-1");
  platform.records.create("serving", { ...home, inference_serving_id: "s2", name: "resting" }, "user-1");
  // A stopped serving has to stay out of the list of models.
  platform.records.stop("serving", "s2");
});
// If the setup broke off halfway, one of the two may be undefined.
afterAll(async () => {
  await agents?.stop();
  await platform?.close();
});

const plugin = (method: string, path: string, body?: unknown) =>
  agents.service.call(method, `/api/plugins/vantrel${path}`, body);

async function signIn(backendBaseUrl: string) {
  const { body } = await plugin("POST", "/auth/start", { backendBaseUrl });
  platform.accounts.decide(body.userCode, "approved");
  const status = async () => (await plugin("GET", `/auth/status?flowId=${body.flowId}`)).body.status;
  await expect.poll(status).toBe("authenticated");
}

test.each([
  ["cloud", "the page"],
  ["private", "the agent"],
] as const)(
  "an agent answers through a serving of the %s edition, which is gone with its key once %s signs out",
  async (edition, who) => {
    const { service, model } = agents;
    const effective = async () => (await service.call("GET", "/api/models/effective")).body;
    await signIn(platform[`${edition}Url`]);
    // The models of the platform may turn up some time after the sign-in, hence the polling.
    await expect.poll(async () => (await effective()).enabled).toContain("vantrel.s1");
    const { body: snapshot } = await plugin("GET", "/models");
    // An array has to match in length too, so this also shows that the resting serving is absent.
    expect(snapshot.services).toMatchObject([
      { id: "s1", name: "corals-7b", models: ["corals-7b"], status: "available", projectName: "A 项目" },
    ]);
    expect(JSON.stringify(snapshot)).not.toContain(KEY);

    const { say } = await openConversation(service, "opencode", "vantrel.s1/corals-7b");
    // Forgets earlier requests, so that the one found below belongs to this conversation.
    model.requests.splice(0);
    expect(await say("Tell me about corals")).not.toBe("");
    expect(model.requests.map((request) => request.model)).toContain("corals-7b");

    if (who === "the page") await plugin("POST", "/auth/logout");
    else await say("Call vantrel_vantrel_logout {}");
    // Looked up without polling, so the models have to be gone by the time the sign-out has
    // answered. The one that was in use is still named, with the reason why it no longer works.
    expect((await effective()).enabled).toEqual(["practice"]);
    expect((await effective()).staleModels).toMatchObject([
      { name: "corals-7b", reasonKey: "pluginModels.reason.unauthorized" },
    ]);
    // Lists the files under the service's home that contain the key. No output means that it is
    // not left in any of them, be it settings or an agent's own files.
    const filesWithKey = spawnSync("grep", ["-rls", KEY, service.home], { encoding: "utf8" });
    expect(filesWithKey.stdout).toBe("");
  },
);
