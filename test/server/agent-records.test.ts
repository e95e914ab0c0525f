/*
 * Tests agents that a user adds, through the page's API client and against a running service.
 * Modules run in the order of their imports, so this one is done before the client's module loads.
 * The tests share one service and run in order: the first removes the agent it made, the second
 * leaves three behind, and the third replaces the whole list in the settings file.
 */
import "../agent/page-globals.ts";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { standInAgent, startService, type TestService } from "../fixtures/service.ts";

let service: TestService;
let client: ReturnType<typeof createAcpApiClient>;
beforeAll(async () => {
  service = await startService();
  client = createAcpApiClient({ baseUrl: service.origin });
});
afterAll(() => service.stop());

const { command, args } = standInAgent();
/**
 * `WHO` lets a prompt ask the running agent which settings it was started with.
 */
const input = { name: "My agent", command, args, env: { WHO: "mine" } };

/**
 * Waits for the stream to end and then reads the stored answer, so the events themselves can be
 * ignored. A failed prompt rejects here, before any message is read.
 */
async function say(id: string, text: string): Promise<string> {
  await client.streamMessage(id, { prompt: [{ type: "text", text }] }, { onEvent() {} });
  const answer = (await client.getMessages(id)).at(-1);
  return answer?.type === "assistant" ? answer.content : "";
}

test("an agent of the user's own works, changes with the next prompt, and leaves its conversations behind", async () => {
  const agent = await client.createAgent({ ...input, appendSystemPrompt: "Be brief." });
  expect(agent).toEqual({
    ...input,
    appendSystemPrompt: "Be brief.",
    id: agent.id,
    agent_source: "user",
    active: false,
  });
  await client.setActiveAgent(agent.id);
  expect(await client.listAgents()).toMatchObject([
    { id: "stand-in", active: false },
    { id: agent.id, active: true, available: true },
  ]);
  const { id, extra } = await client.createConversation({ cwd: "", mcpServers: [], name: "" });
  // No agent was named on creation, so the conversation took the active one.
  expect(extra.backend).toBe(agent.id);
  expect(await say(id, "show env WHO")).toBe("mine");
  expect(await say(id, "show meta")).toContain("Be brief.");

  // A missing prompt clears the one that was there.
  expect(await client.updateAgent(agent.id, { ...input, env: { WHO: "changed" } })).not.toHaveProperty(
    "appendSystemPrompt",
  );
  // The conversation is the same as before; the new settings reach it without it being opened
  // again.
  expect(await say(id, "show env WHO")).toBe("changed");
  expect(await say(id, "show meta")).not.toContain("Be brief.");

  await client.deleteAgent(agent.id);
  // The deleted agent was the active one, so the remaining one has to take its place.
  expect((await client.listAgents()).map(({ active }) => active)).toEqual([true]);
  await expect(say(id, "say Hello")).rejects.toThrow("This agent no longer exists.");
  expect(await client.getMessages(id)).not.toEqual([]);
});

test("a program is found where a terminal would find it, and one that is missing is told of", async () => {
  const ids: string[] = [];
  // A name to be looked up, a name that isn't found and an absolute path to nothing. Creating
  // succeeds for all three; only listing and starting tell them apart.
  for (const command of ["sh", "no-such-program", "/no/such/program"]) {
    ids.push((await client.createAgent({ ...input, command })).id);
  }
  const listed = (await client.listAgents()).filter(({ id }) => ids.includes(id));
  expect(listed.map(({ available }) => available)).toEqual([true, false, false]);
  await expect(client.initializeAgent(ids[1] ?? "")).rejects.toMatchObject({
    status: 502,
    backendMessage: 'My agent could not be started: there is no program "no-such-program".',
  });
});

test("agents that ship with the program stay as they are, whatever stands in the settings file", async () => {
  for (const change of [client.updateAgent("stand-in", input), client.deleteAgent("stand-in")]) {
    await expect(change).rejects.toMatchObject({ status: 403 });
  }
  const file = join(service.home, ".orvek", "settings.json");
  const usable = { ...input, id: "by-hand" };
  // Only the last entry may survive. The others are no objects, lack fields, take the id of a
  // shipped agent or hold an argument that isn't a string.
  const agents = [null, 1, { id: "half" }, { ...input, id: "stand-in" }, { ...usable, args: [1] }, usable];
  // The other settings are kept. The service is running meanwhile, so the listing must show the
  // edit without a restart.
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, "utf8")), agents }));
  expect((await client.listAgentConfigs()).map(({ id, agent_source }) => [id, agent_source])).toEqual([
    ["stand-in", "builtin"],
    ["by-hand", "user"],
  ]);
});
