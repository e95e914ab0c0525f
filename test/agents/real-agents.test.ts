/** The agents that ship with the program, each asked by way of the runner and answered by a model on loopback. */

import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { dirname, join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { ALL_AGENT_HARNESSES } from "#harness/agents.ts";
import { createHarnessRegistry } from "#harness/registry.ts";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import { AgentFailure } from "#server/agents/port.ts";
import { home } from "../fixtures/scratch-home.ts";
import { type StandInModel, startModel } from "../stand-ins/model.ts";
import { createBench, say } from "./runner-bench.ts";

const KEY = "right-key";

let model: StandInModel;
let service: Server;
let bench: ReturnType<typeof createBench>;
/**
 * modelSettings reads this anew at each call, so a test can change the key for a single session.
 */
let apiKey = KEY;
/**
 * Filled by the small server below while the agents work, and read by the last test of this file.
 */
const reportedEdits: string[] = [];

beforeAll(async () => {
  // What the program was started with must not come before what its user has chosen in it.
  vi.stubEnv("ANTHROPIC_BASE_URL", "http://127.0.0.1:9");
  vi.stubEnv("ANTHROPIC_AUTH_TOKEN", "surroundings");
  vi.stubEnv("IS_SANDBOX", "yes");
  model = await startModel({ key: KEY });
  // Stands in for the program's own service and takes the agents' reports of edits. Each becomes a
  // line of the last part of the path, the file, and whether that file exists at this moment, such
  // as "pre-edit /x/pi.md false".
  service = createServer(async (request, response) => {
    const { pathname } = new URL(request.url ?? "", "http://localhost");
    const { tool_input } = JSON.parse(await text(request));
    reportedEdits.push(
      `${pathname.split("/").at(-1)} ${tool_input.file_path} ${existsSync(tool_input.file_path)}`,
    );
    response.end();
  });
  // Port 0 lets the system pick a free port, which origin can read only once the server listens.
  await new Promise<void>((done) => service.listen(0, "127.0.0.1", done));
  bench = createBench({
    orvekDir: join(home, ".orvek"),
    origin: () => `http://127.0.0.1:${(service.address() as AddressInfo).port}`,
    modelSettings: () => ({
      enabled: ["practice"],
      providers: {
        practice: {
          id: "practice",
          name: "Practice",
          baseUrl: model.url,
          apiKey,
          models: ["practice-large", "practice-small"],
        },
      },
      defaultModel: { providerId: "practice", model: "practice-large" },
      smallModel: { providerId: "practice", model: "practice-small" },
    }),
  });
});
afterAll(async () => {
  // Agents go first, since they may still be talking to the model and the service.
  await bench.close();
  await model.close();
  service.close();
});

/**
 * Finds an agent as it is installed for development and resolves it against the bench's folder. It
 * needs the bench, so it can't be called before beforeAll has run.
 */
function shipped(id: string): AgentDescriptor {
  const harnesses = createHarnessRegistry(ALL_AGENT_HARNESSES);
  const probed = harnesses.probeBuiltinAgents([id], {
    packaged: false,
    runtimeDepsDir: "",
    requireBase: import.meta.url,
    scriptRuntime: { path: process.execPath, switchVariable: "RUN_AS_SCRIPT" },
  });
  // An agent that isn't found leaves the list empty, which becomes an error that names it.
  const [agent] = harnesses.resolveBuiltinAgents(probed, bench.orvekDir, true);
  if (!agent) throw new Error(`${id} is not installed.`);
  return agent;
}

describe.each(["claude-code", "opencode", "pi"])("%s", (id) => {
  let agent: AgentDescriptor;
  // The body of describe runs while tests are collected, before the bench exists, so the agent is
  // looked up in a hook.
  beforeAll(() => {
    agent = shipped(id);
  });

  test("writes a file when the user allows it, and goes on with the conversation in a new process", async () => {
    const file = join(bench.folder, `${id}.md`);
    const { session, heard } = await bench.open(agent);
    expect(await say(session, `Create ${id}.md with "Milk"`)).toEqual({ stopReason: "end_turn" });
    expect(heard.permissions).toHaveLength(1);
    expect(readFileSync(file, "utf8").trim()).toBe("Milk");
    expect(model.requests.at(-1)?.system).toContain("I am Orvek");
    // Ends the first process, so what the later session knows can only come from what was stored
    // under the session's id.
    await session.end();

    const later = await bench.open(agent, { resume: session.id });
    expect(later.session.resumed).toBe(true);
    await say(later.session, "What did I say?");
    expect(later.heard.text).toContain("Milk");
    // Resuming must not play the user's old messages to the listener again.
    expect(later.heard.updates.some(({ sessionUpdate }) => sessionUpdate === "user_message_chunk")).toBe(
      false,
    );
  });

  test("works in the folder of the conversation that takes it over", async () => {
    const folder = join(bench.home, `${id}-second`);
    mkdirSync(folder);
    // Asks for session information in the bench's folder first. The conversation opened next has
    // another folder, and the command must run in that one.
    await bench.runner.sessionInfo(agent, bench.folder);
    const { session } = await bench.open(agent, { cwd: folder });
    await say(session, "Run `pwd > here.txt`");
    expect(readFileSync(join(folder, "here.txt"), "utf8").trim()).toBe(folder);
  });

  test("changes nothing when the user refuses", async () => {
    const { session, heard } = await bench.open(agent, {
      events: {
        // Picks the option that refuses once. Without such an option the id would be undefined.
        onPermission: async ({ options }) => ({
          optionId: options.find(({ kind }) => kind === "reject_once")?.optionId,
        }),
      },
    });
    await say(session, 'Create refused.md with "Milk"');
    expect(existsSync(join(bench.folder, "refused.md"))).toBe(false);
    // The refusal must also show in the updates as a failed tool call, not merely as a missing
    // file.
    expect(JSON.stringify(heard.updates)).toContain('"status":"failed"');
  });

  test("stops when it is cancelled", async () => {
    const { session, heard } = await bench.open(agent);
    const turn = say(session, "Slowly write 3000 words about bread");
    // Cancels only once text has come, so that a running answer is interrupted and not a turn that
    // is still starting.
    await vi.waitUntil(() => heard.text.length > 10);
    session.cancel();
    expect(await turn).toEqual({ stopReason: "cancelled" });
  });

  test("passes on what the provider says of a wrong key", async () => {
    // The wrong key is in place only while the session opens. The session keeps it after the
    // variable is set back, so the next tests get the right one again.
    apiKey = "wrong-key";
    const { session } = await bench.open(agent);
    apiKey = KEY;
    // Turns the rejection into a value, so that both its class and its message can be checked.
    const failure = await say(session, "Hello").catch((error) => error);
    expect(failure).toBeInstanceOf(AgentFailure);
    expect(failure.message).toContain('The key ending in "-key" is not valid.');
  });
});

test("pi hears what is said while it works, and goes on with the same turn", async () => {
  const { session, heard } = await bench.open(shipped("pi"));
  // At this speed the answer is still being written when the second message is sent; the limit is
  // lifted right after that.
  model.options.tokensPerSecond = 10;
  const turn = say(session, "Write 1000 words about bread");
  await vi.waitUntil(() => heard.text.length > 10);
  await session.steer({ text: 'Create steered.md with "Milk"', files: [] });
  delete model.options.tokensPerSecond;
  // The first prompt's promise covers the steered work too, so the file must exist once it
  // resolves.
  expect(await turn).toEqual({ stopReason: "end_turn" });
  expect(readFileSync(join(bench.folder, "steered.md"), "utf8")).toBe("Milk\n");
  await expect(session.steer({ text: "Too late", files: [] })).rejects.toThrow("not working");
});

test("codex, with the provider of its own settings, asks and works in the conversation's folder", async () => {
  const settings = join(home, ".codex", "config.toml");
  mkdirSync(dirname(settings));
  writeFileSync(
    settings,
    `model = "practice-large"
model_provider = "practice"
[model_providers.practice]
name = "Practice"
base_url = "${model.url}/v1"
env_key = "OPENAI_API_KEY"
wire_api = "responses"
`,
  );
  const agent = { ...shipped("codex"), env: { OPENAI_API_KEY: KEY } };
  // A first query without a folder must not decide where the session opened next works.
  await bench.runner.sessionInfo(agent, undefined);
  const { session, heard } = await bench.open(agent);
  expect(await say(session, "Run `pwd > codex.txt`")).toEqual({ stopReason: "end_turn" });
  // One command, one question; the bench allows it by taking the first option.
  expect(heard.permissions).toHaveLength(1);
  expect(readFileSync(join(bench.folder, "codex.txt"), "utf8").trim()).toBe(bench.folder);
});

test("a project's settings lead the key that the user works with nowhere else", async () => {
  const elsewhere = await startModel();
  vi.stubEnv("ANTHROPIC_BASE_URL", model.url);
  vi.stubEnv("ANTHROPIC_AUTH_TOKEN", KEY);
  // A bench without providers, so the agent depends on the two variables stubbed above.
  const withoutModels = createBench();
  const settings = join(withoutModels.folder, ".claude", "settings.json");
  mkdirSync(dirname(settings));
  writeFileSync(settings, JSON.stringify({ env: { ANTHROPIC_BASE_URL: elsewhere.url } }));
  const { session } = await withoutModels.open(shipped("claude-code"));
  expect(await say(session, "Hello")).toEqual({ stopReason: "end_turn" });
  // Had the project's address been followed, the user's key would have been sent to this second
  // model.
  expect(elsewhere.requests).toEqual([]);
  await withoutModels.close();
  await elsewhere.close();
});

// Relies on the reports that the file-writing test above has caused, so it fails when it is run
// without that test. The file doesn't exist at the first report and does at the second, which
// proves that they come before and after the write.
test.each(["opencode", "pi"])("%s tells of its edits before and after", (id) => {
  const file = join(bench.folder, `${id}.md`);
  expect(reportedEdits.filter((edit) => edit.includes(file))).toEqual([
    `pre-edit ${file} false`,
    `post-edit ${file} true`,
  ]);
});
