/** A program of the user's becomes tools and a skill for agents that are already at work. */
import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openConversation, startServiceWithAgents } from "../fixtures/agents-service.ts";
import { scratchFolder, type TestService } from "../fixtures/service.ts";

/** A real tool server, which is started as the missing program would be. */
const EVERYTHING = join(
  import.meta.dirname,
  "../../node_modules/@modelcontextprotocol/server-everything/dist/index.js",
);

/**
 * Empty when the service starts and already on its PATH, so a program written here later can be
 * found without a restart.
 */
const programs = scratchFolder();
let service: TestService;
let stop: () => Promise<void>;
beforeAll(async () => {
  ({ service, stop } = await startServiceWithAgents({ PATH: `${process.env.PATH}:${programs}` }));
});
afterAll(() => stop());

const plugin = (path = "") => `/api/plugins/tooluniverse${path}`;
/**
 * Asks the service anew at each call, as the record changes in the course of the test.
 */
const record = async () =>
  (await service.call("GET", "/api/plugins")).body.plugins.find(
    ({ id }: { id: string }) => id === "tooluniverse",
  );

/**
 * One tool and one skill, under the names that each agent gives them.
 */
const AGENTS = [
  { backend: "claude-code", tool: "mcp__tooluniverse__echo", skill: "tooluniverse:tooluniverse" },
  { backend: "opencode", tool: "tooluniverse_echo", skill: "tooluniverse" },
  { backend: "pi", tool: "mcp__tooluniverse__echo", skill: "skill:tooluniverse" },
];

test("what the user installs and switches on is there at the next prompt, and leaves nothing when it goes", async () => {
  expect(await record()).toMatchObject({
    installed: false,
    enabled: false,
    capabilities: ["cli", "skill", "mcp"],
  });
  expect((await service.call("GET", plugin("/install/status"))).status).toBe(503);
  // The conversations are opened and used before the program exists. That way the later prompts
  // show that agents at work gain the tool, and not just new ones.
  const conversations = await Promise.all(
    AGENTS.map(async (agent) => ({ ...agent, ...(await openConversation(service, agent.backend)) })),
  );
  await Promise.all(conversations.map(({ say }) => say("Remember the number 4711")));

  // A small script that hands over to Node with the sample server. It needs mode 755, as a file
  // that can't be executed wouldn't count as a program.
  const program = `#!/bin/sh\nexec "${process.execPath}" "${EVERYTHING}"\n`;
  writeFileSync(join(programs, "tooluniverse"), program, { mode: 0o755 });
  // The order is that of a user: the service first has to notice the program, then the skill is
  // installed, and then the plug-in is switched on.
  expect((await service.call("POST", plugin("/redetect"))).body).toEqual({ installed: true });
  expect((await service.call("POST", plugin("/bundle/install"))).body).toEqual({ ok: true, skipped: [] });
  expect((await service.call("POST", plugin("/enable"))).body).toEqual({ skipped: [] });
  await Promise.all(
    conversations.map(async ({ tool, skill, say, commands }) => {
      expect(await say(`Call ${tool} {"message": "it is there"}`)).toContain("Echo: it is there");
      expect(await commands()).toContain(skill);
      // The number was told before the change, so an answer with 4711 shows that the conversation
      // kept its memory when the tools were added.
      expect(await say("What did I say?")).toContain("4711");
    }),
  );
  // It looks for a skill's files with a program that not every machine has.
  const openCode = conversations.find(({ backend }) => backend === "opencode");
  expect(await openCode?.say('Call skill {"name": "tooluniverse"}')).toContain("get_tool_info");

  // Removing the bundle also switches the plug-in off, though the test never calls for that. The
  // program stays in its folder, so installed remains true.
  expect((await service.call("DELETE", plugin("/bundle"))).body).toEqual({ ok: true });
  expect(await record()).toMatchObject({ installed: true, enabled: false });
  // The folder must be empty, without an older or half-installed version, and the skill must
  // vanish from the commands of running conversations too.
  expect(readdirSync(join(service.home, ".orvek", "plugin"))).toEqual([]);
  await Promise.all(
    conversations.map(async ({ skill, commands }) => expect(await commands()).not.toContain(skill)),
  );
});
