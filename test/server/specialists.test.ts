/** A specialist that the user uploads can be sent to work by every agent, whichever agent it was written for. */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { ALL_AGENT_HARNESSES } from "#harness/agents.ts";
import { orvekPaths } from "#harness/data-folder.ts";
import { createSpecialists } from "#server/specialists/specialists.ts";
import { openConversation, startServiceWithAgents } from "../fixtures/agents-service.ts";
import { scratchFolder } from "../fixtures/service.ts";

let started: Awaited<ReturnType<typeof startServiceWithAgents>>;
beforeAll(async () => {
  started = await startServiceWithAgents();
});
afterAll(() => started?.stop());

const definition = (head: string) => `---\n${head}\n---\nBegin with the word seahorse.\n`;
/** As people write them for Claude Code; such a head alone keeps OpenCode from starting. */
const COUNTER = definition(
  "name: reef-counter\ndescription: Counts reefs. Examples: how many are there?\ntools: Read, Grep\ncolor: blue",
);

async function upload(text: string, name = "reefs.md") {
  const body = new FormData();
  body.append("file", new File([text], name));
  const answer = await fetch(`${started.service.origin}/api/specialists/upload`, { method: "POST", body });
  return { status: answer.status, code: answer.ok ? undefined : (await answer.json()).code };
}

/**
 * The tool by which each agent hands work to a specialist; the test calls it by this name.
 */
const AGENTS = [
  { backend: "claude-code", tool: "Agent" },
  { backend: "opencode", tool: "task" },
  { backend: "pi", tool: "Agent" },
];

test("agents at work send it, with no more tools than it may have, until it is switched off", async () => {
  const { service, model } = started;
  const conversations = await Promise.all(
    AGENTS.map(async (agent) => ({ ...agent, ...(await openConversation(service, agent.backend)) })),
  );
  // A first turn gets the agents running before the upload, so they must learn of the specialist
  // while at work.
  await Promise.all(conversations.map(({ say }) => say("Hello")));
  // The description holds a second ": ", which strict YAML refuses in an unquoted value. The
  // upload has to accept it all the same.
  expect(await upload(COUNTER)).toEqual({ status: 204 });
  const send = async ({ backend, tool, say }: (typeof conversations)[number]) => {
    const task = {
      subagent_type: "reef-counter",
      description: "Count",
      prompt: `Are there reefs, ${backend}?`,
    };
    await say(`Call ${tool} ${JSON.stringify(task)}`);
    // The prompt names the backend, so requests of agents working side by side can be told apart.
    // The agent's own request ends with the JSON's closing `"}`, so `endsWith` finds the
    // specialist's request and not the one that sent it.
    return model.requests.find(({ prompt }) => prompt.endsWith(task.prompt));
  };
  await Promise.all(
    conversations.map(async (conversation) => {
      const heard = await send(conversation);
      expect(heard?.system, conversation.backend).toContain("seahorse");
      // The agents write tool names in different cases, so they are compared in lower case. The
      // definition allows Read and Grep, hence "read" must be there and "bash" must not.
      const tools = heard?.tools.map((tool) => tool.toLowerCase());
      expect(tools, conversation.backend).toContain("read");
      expect(tools, conversation.backend).not.toContain("bash");
    }),
  );
  // Without this, `send` would find the requests from before the switch-off, since the prompts are
  // the same.
  model.requests.length = 0;
  await service.call("POST", "/api/specialists/reef-counter/disable");
  const answers = await Promise.all(conversations.map(send));
  // An agent may make no such request at all, which gives undefined, or answer without the
  // specialist's text. Both are fine as long as "seahorse" is in no system prompt.
  expect(answers.filter((heard) => heard?.system.includes("seahorse"))).toEqual([]);
  expect((await service.call("DELETE", "/api/specialists/reef-counter")).status).toBe(204);
  expect(readdirSync(orvekPaths(join(service.home, ".orvek")).specialistsDir)).toEqual([]);
});

test("what no agent could use, or would be misled by, is refused", async () => {
  // A row without a third entry is uploaded as `reefs.md`. `Plan.md` has no name in its head, so
  // the file name counts, and it is refused although its case differs from that of the agent's
  // mode.
  const files: [string, string, string?][] = [
    ["# Reefs", "specialist_without_head"],
    ["---\nname: idle\n---\n", "specialist_without_head"],
    [definition("name: ../up"), "specialist_name"],
    [definition("description: x\ntools:\n  write: false"), "specialist_limits"],
    [definition("description: x\ndisallowedTools: Write"), "specialist_limits"],
    // OpenCode would take it for its planning mode.
    [definition("description: x"), "specialist_name_of_agent", "Plan.md"],
  ];
  for (const [text, code, name] of files) expect(await upload(text, name)).toMatchObject({ code });
  // Without a name in the head the file name without its ending is taken, here `by-file`. The next
  // upload gives that name in its head and so meets it.
  expect(await upload(definition("description: x"), "by-file.md")).toEqual({ status: 204 });
  expect(await upload(definition("name: by-file"))).toEqual({ status: 409, code: "specialist_name_taken" });
  // The list is compared in full, so none of the refused files may have been stored. It also needs
  // the test before to have deleted `reef-counter`.
  expect((await started.service.call("GET", "/api/specialists")).body).toEqual([
    { name: "by-file", description: "x", enabled: true },
  ]);
});

test("those of plug-ins reach the agents that don't look for them, and files of others stay", async () => {
  // Builds the specialists directly, without a service, so that the test can switch the plug-in
  // and look into the folders itself.
  const orvekDir = scratchFolder();
  const { specialistsDir, opencodeConfigDir } = orvekPaths(orvekDir);
  const ofPlugin = join(orvekDir, "reef", "agents");
  const ofOpencode = join(opencodeConfigDir, "agent");
  for (const folder of [ofPlugin, ofOpencode]) mkdirSync(folder, { recursive: true });
  writeFileSync(join(ofPlugin, "diver.md"), COUNTER);
  writeFileSync(join(ofOpencode, "mine.md"), "Mine");
  let isOn = true;
  const specialists = createSpecialists({
    store: { isEnabled: () => true, setEnabled() {}, forget() {} },
    specialistsDir,
    orvekDir,
    agents: ALL_AGENT_HARNESSES.flatMap((agent) => agent.specialists ?? []),
    // Read anew on each call, so setting `isOn` to false is like switching the plug-in off;
    // `follow` then brings the folders into line.
    pluginFolders: () => (isOn ? [{ id: "reef", folder: ofPlugin, isShown: true }] : []),
    changeEnvironment: async (change) => change(),
    log: console,
  });
  // The head says `reef-counter`, but a plug-in's specialist is listed under its file name,
  // `diver`.
  expect(specialists.list()).toMatchObject([{ name: "diver", pluginId: "reef", enabled: true }]);
  expect(specialists.content("diver")).toBe(COUNTER);
  // Creating the specialists has already put the plug-in's file here, without a call to `follow`,
  // because OpenCode reads its own folder.
  expect(readdirSync(ofOpencode)).toEqual(["diver.md", "mine.md"]);
  await expect(specialists.remove("diver")).rejects.toThrow("belongs to a plug-in");
  const before = specialists.placed();
  isOn = false;
  specialists.follow();
  // What `placed` returns has to differ once the files have changed, so that a caller can tell by
  // comparing two values.
  expect(specialists.placed()).not.toBe(before);
  expect(readdirSync(ofOpencode)).toEqual(["mine.md"]);
  // The user's own file shares the folder with the placed ones, so clearing up may remove
  // `diver.md` but must leave this one as it was.
  expect(readFileSync(join(ofOpencode, "mine.md"), "utf8")).toBe("Mine");
});
