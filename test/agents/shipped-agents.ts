/** The agents that ship with the program, each asked by way of the runner and answered by a model on loopback. */
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { ALL_AGENT_HARNESSES } from "#harness/agents.ts";
import { createHarnessRegistry } from "#harness/registry.ts";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import { AgentFailure } from "#server/agents/port.ts";
import { createModelStore } from "#server/models/store.ts";
import type { ModelSettings } from "#service-api/models.ts";
import { home } from "../fixtures/scratch-home.ts";
import { type StandInModel, startModel } from "../stand-ins/model.ts";
import { createBench, say } from "./runner-bench.ts";

/**
 * Ends in "-key" just as the wrong one does, so that ending in an error doesn't tell the two
 * apart; the check on the wrong key relies on the failure itself.
 */
export const KEY = "right-key";

/**
 * Shared by all tests of a file and changed by them as they go. `model` and `bench` are only there
 * once `beforeAll` has run, so they may be read in tests and later hooks but not while tests are
 * being declared.
 */
export interface ShippedAgents {
  model: StandInModel;
  bench: ReturnType<typeof createBench>;
  /** The one that agents are started with from now on. */
  apiKey: string;
  /** Instead of the one provider that all have. */
  otherModels?: ModelSettings;
  /** What agents have told the service: the moment, the file, and whether it was there. */
  reportedEdits: string[];
  /**
   * Needs the bench, and throws if the agent isn't installed.
   */
  shipped(id: string): AgentDescriptor;
}

/** For the tests of one file; each agent has its own, since files run side by side. */
export function givenShippedAgents(): ShippedAgents {
  // The cast hides that `model` and `bench` are still missing. The object itself must stay the
  // same one, because the settings below and the callers' tests all read from it.
  const given = { apiKey: KEY, reportedEdits: [] as string[], shipped } as ShippedAgents;
  // Takes the place of the service that agents report their edits to. The last part of the path
  // tells the kind, so a POST to a path ending in "/pre-edit" about a new file is kept as
  // "pre-edit", the file's path and "false".
  const service = createServer(async (request, response) => {
    const { pathname } = new URL(request.url ?? "", "http://localhost");
    if (request.method !== "POST") return void response.writeHead(404).end();
    const { tool_input } = JSON.parse(await text(request));
    given.reportedEdits.push(
      `${pathname.split("/").at(-1)} ${tool_input.file_path} ${existsSync(tool_input.file_path)}`,
    );
    // Answered only after the look at the disk, so an agent that waits for the answer can't write
    // the file in between.
    response.end();
  });

  beforeAll(async () => {
    // What the program was started with must not come before what its user has chosen in it.
    vi.stubEnv("ANTHROPIC_BASE_URL", "http://127.0.0.1:9");
    vi.stubEnv("ANTHROPIC_AUTH_TOKEN", "surroundings");
    vi.stubEnv("IS_SANDBOX", "yes");
    given.model = await startModel({ key: KEY });
    // Port 0 lets the system pick a free one, which files that run side by side need. The port is
    // only known once the server listens, so `origin` is a function and the listening is awaited
    // first.
    await new Promise<void>((done) => service.listen(0, "127.0.0.1", done));
    given.bench = createBench({
      orvekDir: join(home, ".orvek"),
      origin: () => `http://127.0.0.1:${(service.address() as AddressInfo).port}`,
      // Evaluated on each call, so a test can change `apiKey` or `otherModels` on the shared
      // object and have agents started later use it, without a new bench.
      modelSettings: () =>
        given.otherModels ?? {
          enabled: ["practice"],
          providers: {
            practice: {
              id: "practice",
              name: "Practice",
              baseUrl: given.model.url,
              apiKey: given.apiKey,
              models: ["practice-large", "practice-small"],
            },
          },
          defaultModel: { providerId: "practice", model: "practice-large" },
          smallModel: { providerId: "practice", model: "practice-small" },
        },
    });
  });
  afterAll(async () => {
    // The agents go first, while the model and the service that they may still be talking to are
    // there.
    await given.bench.close();
    await given.model.close();
    service.close();
  });

  function shipped(id: string): AgentDescriptor {
    const harnesses = createHarnessRegistry(ALL_AGENT_HARNESSES);
    // Goes through the same registry as the program: first it is found out what is installed, then
    // a descriptor is made of it. An agent that isn't found leaves the list empty, and the error
    // below names it.
    const probed = harnesses.probeBuiltinAgents([id], {
      packaged: false,
      runtimeDepsDir: "",
      requireBase: import.meta.url,
      scriptRuntime: { path: process.execPath, switchVariable: "RUN_AS_SCRIPT" },
    });
    // The folder comes from the bench, so `shipped` can't be called before the hook that creates
    // it.
    const [agent] = harnesses.resolveBuiltinAgents(probed, given.bench.orvekDir, true);
    if (!agent) throw new Error(`${id} is not installed.`);
    return agent;
  }
  return given;
}

/** What a user may expect of each of them. It leaves a file behind that has the agent's name. */
export function testWorkWithUser(given: ShippedAgents, id: string): void {
  let agent: AgentDescriptor;
  // Relies on the bench that the hook of `givenShippedAgents` makes, so that function has to be
  // called first in a test file.
  beforeAll(() => {
    agent = given.shipped(id);
  });

  test("writes a file when the user allows it, and goes on with the conversation in a new process", async () => {
    const file = join(given.bench.folder, `${id}.md`);
    const { session, heard } = await given.bench.open(agent);
    expect(await say(session, `Create ${id}.md with "Milk"`)).toEqual({ stopReason: "end_turn" });
    // Exactly one question: none would mean that the file was written without asking, two that the
    // user is bothered twice for one edit.
    expect(heard.permissions).toHaveLength(1);
    // Trimmed because some agents may end the file with a line break.
    expect(readFileSync(file, "utf8").trim()).toBe("Milk");
    expect(given.model.requests.at(-1)?.system).toContain("I am Orvek");
    // Ended before it is resumed, so what is known afterwards comes from what the agent has stored
    // and not from a process that is still running.
    await session.end();

    const later = await given.bench.open(agent, { resume: session.id });
    expect(later.session.resumed).toBe(true);
    await say(later.session, "What did I say?");
    expect(later.heard.text).toContain("Milk");
    // An agent may repeat the old messages when it loads a conversation. They are already on the
    // user's screen, so none of his own may come through again.
    expect(later.heard.updates.some(({ sessionUpdate }) => sessionUpdate === "user_message_chunk")).toBe(
      false,
    );
  });

  test("works in the folder of the conversation that takes it over", async () => {
    const folder = join(given.bench.home, `${id}-second`);
    mkdirSync(folder);
    // Starts the agent in another folder than the conversation will have, so that there is one to
    // take over.
    await given.bench.runner.sessionInfo(agent, given.bench.folder);
    const { session } = await given.bench.open(agent, { cwd: folder });
    await say(session, "Run `pwd > here.txt`");
    // Shows two things at once: the file lies in the new folder, so the command ran there, and its
    // content says that the shell saw the same folder.
    expect(readFileSync(join(folder, "here.txt"), "utf8").trim()).toBe(folder);
  });

  test("changes nothing when the user refuses", async () => {
    const { session, heard } = await given.bench.open(agent, {
      events: {
        // Looks for the kind and not the id, since each agent may name its options as it likes.
        // Only the refusal for this one time will do.
        onPermission: async ({ options }) => ({
          optionId: options.find(({ kind }) => kind === "reject_once")?.optionId,
        }),
      },
    });
    await say(session, 'Create refused.md with "Milk"');
    expect(existsSync(join(given.bench.folder, "refused.md"))).toBe(false);
    // The refusal must also show: a missing file alone would leave the user with a tool call that
    // never comes to an end.
    expect(JSON.stringify(heard.updates)).toContain('"status":"failed"');
  });

  test("stops when it is cancelled", async () => {
    const { session, heard } = await given.bench.open(agent);
    const turn = say(session, "Slowly write 3000 words about bread");
    // Waits for the first words, so that the cancel meets an answer that is under way and not a
    // turn that has yet to begin.
    await vi.waitUntil(() => heard.text.length > 10);
    session.cancel();
    expect(await turn).toEqual({ stopReason: "cancelled" });
  });

  test("passes on what the provider says of a wrong key", async () => {
    // An agent gets its key when it is started, so the wrong one is needed only while this session
    // opens. It is put back before the prompt, so a failing check below can't leave it to the
    // tests that follow.
    given.apiKey = "wrong-key";
    const { session } = await given.bench.open(agent);
    given.apiKey = KEY;
    const failure = await say(session, "Hello").catch((error) => error);
    expect(failure).toBeInstanceOf(AgentFailure);
    // The sentence comes from the model's answer, so finding it shows that the provider's
    // explanation got through the agent to the user.
    expect(failure.message).toContain('The key ending in "-key" is not valid.');
  });
}

/** Of agents that offer whatever the providers have. */
const MENU_BY_PROVIDER = {
  "openai.own/openai-large": "openai-large",
  "openai.own/openai-small": "openai-small",
  "anthropic.own/anthropic-large": "anthropic-large",
  "anthropic.own/anthropic-small": "anthropic-small",
};

/**
 * Whoever its menu names is the one who answers, from the right provider and with its key. `menu` holds each choice with
 * the model that it stands for.
 */
export function testModelMenu(
  given: ShippedAgents,
  id: string,
  menu: Record<string, string> = MENU_BY_PROVIDER,
): void {
  test("takes each model that it offers to its own provider, with no other's key", async () => {
    // As people name them in the settings file, and agents those of their own catalogues.
    const protocols = ["openai", "anthropic"] as const;
    // Each provider accepts only its own key. A request that goes to the wrong one, or takes the
    // other's key along, is therefore refused and shows in the check on `refused`.
    const providers = await Promise.all(
      protocols.map(async (protocol) => ({
        protocol,
        ...(await startModel({ key: `key for ${protocol}` })),
      })),
    );
    const stored = {
      enabled: protocols,
      providers: Object.fromEntries(
        providers.map(({ protocol, url, options }) => [
          protocol,
          {
            name: protocol,
            baseUrl: url,
            apiKey: options.key,
            protocol,
            models: [`${protocol}-large`, `${protocol}-small`],
          },
        ]),
      ),
      defaultModel: { providerId: "anthropic", model: "anthropic-large" },
      anthropicModel: {
        providerId: "anthropic",
        model: "anthropic-large",
        haiku: "anthropic-small",
        reasoning: "anthropic-small",
      },
    };
    // The settings go through the store's own `read`, so the agents get them in the form that the
    // program would give them. The store is handed nothing but a reader, which the cast lets pass.
    given.otherModels = createModelStore({ read: () => stored } as never).read();
    // Runs even if the test fails. Otherwise the agents of later tests would be sent to providers
    // that are closed by then.
    onTestFinished(async () => {
      delete given.otherModels;
      for (const { close } of providers) await close();
    });
    const { session } = await given.bench.open(given.shipped(id));
    const option = session.info().configOptions.find(({ category }) => category === "model");
    // Both sides are sorted because the order doesn't matter, but a choice that is missing or one
    // too many does.
    expect(option?.options.map(({ value }) => value).sort()).toEqual(Object.keys(menu).sort());
    // Some have a name found for the conversation, once.
    await say(session, "Hello");
    // All choices are tried in one session, so this also shows that switching works in the middle
    // of a conversation and across providers.
    for (const [value, model] of Object.entries(menu)) {
      await session.setConfigOption("model", value);
      await say(session, `Hello ${value}`);
      // The prompt carries the choice, as in "Hello openai.own/openai-small", so a request can be
      // traced to it. Both providers are searched, and exactly one request may turn up, for the
      // model that the menu stands for.
      const heard = providers.flatMap(({ requests }) =>
        requests.filter(({ prompt }) => prompt.endsWith(`Hello ${value}`)),
      );
      expect(heard.map((request) => request.model)).toEqual([model]);
    }
    // Looks at everything that was sent, including requests that the agent made on its own beside
    // the prompts.
    const refused = providers.flatMap(({ requests }) => requests.filter(({ status }) => status !== 200));
    expect(refused).toEqual([]);
  });
}

/** `efforts` holds levels that its menu offers, each with what the provider hears. */
export function testEffort(given: ShippedAgents, id: string, efforts: Record<string, string | number>): void {
  test("thinks as hard as its user has chosen", async () => {
    const { url } = given.model;
    const provider = { id: "practice", name: "Practice", baseUrl: url, apiKey: KEY, models: ["thinker"] };
    // The model has to be marked as one that reasons; this is the only setting that sets it apart
    // from the usual ones of the same provider.
    given.otherModels = {
      enabled: ["practice"],
      providers: { practice: { ...provider, modelOptions: { thinker: { reasoning: true } } } },
      defaultModel: { providerId: "practice", model: "thinker" },
    };
    // The usual provider has to come back for the tests that follow, even if this one fails.
    onTestFinished(() => {
      delete given.otherModels;
    });
    const { session } = await given.bench.open(given.shipped(id));
    // Found by category, since the option's id may differ from agent to agent.
    const option = session.info().configOptions.find(({ category }) => category === "thought_level");
    for (const [level, heard] of Object.entries(efforts)) {
      await session.setConfigOption(option?.id ?? "", level);
      await say(session, `Hello ${level}`);
      // The model's list of requests is shared by the whole file, so the latest match is taken.
      // The level in the prompt keeps one round from being mistaken for another.
      const asked = given.model.requests.findLast(({ prompt }) => prompt.endsWith(`Hello ${level}`));
      expect(asked).toMatchObject({ status: 200, effort: heard });
    }
  });
}

/** Some tell the service themselves; for the others it reads their messages. Comes after the agent's other work. */
export function testReportsOfEdits(given: ShippedAgents, id: string): void {
  test("tells of its edits before and after", () => {
    // The file that `testWorkWithUser` had the agent write, which is why that must have run
    // before, with the same id.
    const file = join(given.bench.folder, `${id}.md`);
    // Other files are left out. Exactly two reports may remain: the first from before the file
    // existed, the second from after it was written. One that came late would say "true" in both.
    expect(given.reportedEdits.filter((edit) => edit.includes(file))).toEqual([
      `pre-edit ${file} false`,
      `post-edit ${file} true`,
    ]);
  });
}
