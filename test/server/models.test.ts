import { readFileSync, statSync, writeFileSync } from "node:fs";
import { createServer, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { standInAgent, startService, type TestService } from "../fixtures/service.ts";
import { MODEL_IDS, type StandInModel, startModel } from "../stand-ins/model.ts";

let service: TestService;
let provider: StandInModel;
beforeAll(async () => {
  provider = await startModel({ key: "secret-key" });
  // The second agent brings a key in its own environment. That is what puts its name into
  // shadowedBy when the enabled providers change.
  service = await startService({
    agents: [
      standInAgent(),
      { ...standInAgent(), id: "own", name: "Own key", env: { ANTHROPIC_API_KEY: "x" } },
    ],
  });
});
afterAll(async () => {
  await service.stop();
  await provider.close();
});

const models = async () => (await service.call("GET", "/api/models")).body;
const input = (name: string) => ({
  name,
  baseUrl: provider.url,
  apiKey: "secret-key",
  apiKeyField: "ANTHROPIC_AUTH_TOKEN",
  protocol: "anthropic",
  models: MODEL_IDS,
});

test("a new provider is used at once; what is chosen goes with the provider or the model", async () => {
  await service.call("POST", "/api/models/providers", input("One"));
  const { body: second } = await service.call("POST", "/api/models/providers", input("Two"));
  expect((await models()).enabled.at(-1)).toBe(second.id);
  const [large, small] = MODEL_IDS;
  // Both models of the second provider get used: the large one in the default and small slots and
  // as haiku, the small one as the main Anthropic model. Dropping the large one later must empty
  // the first two and merely trim the third.
  const ref = { providerId: second.id, model: large };
  for (const slot of ["default", "small"]) {
    expect((await service.call("PUT", `/api/models/${slot}`, { ref })).body).toEqual({ busyAgents: [] });
  }
  await service.call("PUT", "/api/models/anthropic", { ref: { ...ref, model: small, haiku: large } });

  const path = `/api/models/providers/${second.id}`;
  // Each value that can't be used goes alone: the context window is text and disappears, "x" is no
  // known level and disappears, and "high", "off" comes back as "off", "high" in a fixed order.
  const modelOptions = {
    [String(small)]: { contextWindow: "9", reasoning: true, thinkingLevels: ["high", "off", "x"] },
  };
  // Takes the large model off the provider's list, so that the choices that point to it have to go
  // while those for the small one stay.
  await service.call("PATCH", path, { models: [small], modelOptions });
  const state = await models();
  expect([state.defaultModel, state.smallModel]).toEqual([null, null]);
  expect(state.anthropicModel).toEqual({ providerId: second.id, model: small });
  const options = { [String(small)]: { reasoning: true, thinkingLevels: ["off", "high"] } };
  expect(state.providers[second.id].modelOptions).toEqual(options);
  expect((await service.call("GET", "/api/models/effective")).body).toMatchObject({
    providers: { [second.id]: { modelOptions: options } },
    staleModels: [],
  });

  // The provider "One" was added first and stands first in the list. Enabling it alone clears the
  // Anthropic choice, although the second provider still exists until it is deleted below.
  const first = state.enabled[0];
  const { body } = await service.call("PUT", "/api/models/enabled", { ids: [first] });
  expect(body).toEqual({ busyAgents: [], shadowedBy: ["Own key"] });
  expect((await models()).anthropicModel).toBe(null);
  await service.call("DELETE", path);
  expect(Object.keys((await models()).providers)).toEqual([first]);
});

test("the settings file keeps the host's keys, belongs to its owner, and what it loses comes back", async () => {
  const file = join(service.home, ".orvek", "settings.json");
  const { body: kept } = await service.call("POST", "/api/models/providers", input("Kept"));
  // Plays the host adding a key of its own to the file. The PATCH that follows rewrites the file
  // and must carry that key over.
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, "utf8")), autoUpdate: false }));
  await service.call("PATCH", `/api/models/providers/${kept.id}`, { name: "Still kept" });
  expect(JSON.parse(readFileSync(file, "utf8"))).toMatchObject({ autoUpdate: false });
  // The database keeps a copy.
  for (const path of [file, join(service.home, ".orvek", "data", "orvek.db-wal")])
    expect(statSync(path).mode & 0o777).toBe(0o600);
  // Somebody else has overwritten it.
  writeFileSync(file, "{}");
  // The file is empty of providers now, so this answer must come from the copy. The next change,
  // choosing the active agent, then writes the provider back into the file.
  expect((await models()).providers[kept.id].name).toBe("Still kept");
  await service.call("PUT", "/api/agents/active", { agentId: "own" });
  expect(JSON.parse(readFileSync(file, "utf8")).models.providers[kept.id].name).toBe("Still kept");
  expect((await service.call("GET", "/api/agents")).body).toMatchObject([
    { active: false },
    { active: true },
  ]);
});

test("a changed key reaches an agent at work only after its turn", async () => {
  const { body: own } = await service.call("POST", "/api/models/providers", input("Changing"));
  await service.call("PUT", "/api/models/enabled", { ids: [own.id] });
  const { body: conversation } = await service.call("POST", "/api/conversations", {
    name: "Keys",
    extra: { workspace: "", backend: "stand-in" },
  });
  const messages = `/api/conversations/${conversation.id}/messages`;
  // Resolves when the response stream has ended, which is after the turn. A caller that wants to
  // act during the turn must hold the promise without awaiting it.
  const send = async (content: string) => {
    const headers = { "content-type": "application/json" };
    return (
      await fetch(service.origin + messages, { method: "POST", headers, body: JSON.stringify({ content }) })
    ).text();
  };
  const tellKey = "show env ANTHROPIC_AUTH_TOKEN";
  // The agent speaks, waits until a file named "go" appears in its workspace, and then shows the
  // key it was started with. This holds the turn open while the key is changed.
  const running = send(`say At work\nuntil go\n${tellKey}`);
  // The key may be changed only once the agent is known to be at work; earlier, the answer might
  // not name it as busy.
  await expect
    .poll(async () => JSON.stringify((await service.call("GET", messages)).body))
    .toContain("At work");
  const path = `/api/models/providers/${own.id}`;
  expect((await service.call("PATCH", path, { apiKey: "new-key" })).body).toEqual({
    busyAgents: ["stand-in"],
  });
  // Lets the waiting turn finish. It still shows the old key, and the turn sent after it shows the
  // new one.
  writeFileSync(join(conversation.extra.workspace, "go"), "");
  expect(await running).toContain("secret-key");
  expect(await send(tellKey)).toContain("new-key");
});

test("a key that its provider or a dying agent repeats is in no log, no failure and no transcript", async () => {
  const key = "sk-nobody-else-sees-this";
  const { body: own } = await service.call("POST", "/api/models/providers", { ...input("Own"), apiKey: key });
  await service.call("PUT", "/api/models/enabled", { ids: [own.id] });
  const { body: conversation } = await service.call("POST", "/api/conversations", {
    name: "Refusals",
    extra: { workspace: "", backend: "stand-in" },
  });
  const messages = `/api/conversations/${conversation.id}/messages`;
  const heard: string[] = [];
  // Three ways for a key to get out: in an ordinary answer, in a failed turn, and in the last
  // words of an agent that exits with code 3.
  for (const content of [
    "show env ANTHROPIC_AUTH_TOKEN",
    "fail No such key: $ANTHROPIC_AUTH_TOKEN",
    "exit 3 Bad key: $ANTHROPIC_AUTH_TOKEN",
  ]) {
    const headers = { "content-type": "application/json" };
    const request = { method: "POST", headers, body: JSON.stringify({ content }) };
    heard.push(await (await fetch(service.origin + messages, request)).text());
  }
  // Compared before the transcript and the log are added, because the list must hold exactly these
  // three answers. The mark in place of the key proves that the agent did repeat it, so the final
  // check isn't passed by silence.
  expect(heard).toEqual(["…", "No such key: …", "Bad key: …"].map((words) => expect.stringContaining(words)));
  heard.push(JSON.stringify((await service.call("GET", messages)).body), service.log());
  expect(heard.join("\n")).not.toContain(key);
});

/**
 * Each row gives the route, what differs from a good request, the status and the body. The first
 * three also make up the name of the test.
 */
const probes: [string, object, number, object][] = [
  ["fetch", { protocol: "anthropic" }, 200, { models: MODEL_IDS.map((id) => ({ id })) }],
  ["fetch", { protocol: "openai", version: "/v1/" }, 200, { models: MODEL_IDS.map((id) => ({ id })) }],
  [
    "fetch",
    { protocol: "openai", apiKey: "wrong" },
    502,
    { error: expect.stringContaining("401"), code: "provider_key", values: expect.anything() },
  ],
  [
    "fetch",
    { protocol: "openai", baseUrl: "http://127.0.0.1:1" },
    502,
    { error: expect.stringContaining("reached"), code: "provider_unreachable" },
  ],
  [
    "fetch",
    { protocol: "openai", baseUrl: "file:///etc/passwd" },
    400,
    { error: expect.any(String), code: "provider_address" },
  ],
  [
    "detect",
    { preferredProtocol: "openai" },
    200,
    { protocol: "openai", supported: ["anthropic", "openai"] },
  ],
  ["detect", { apiKey: "wrong" }, 502, expect.objectContaining({ code: "provider_key" })],
];
test.each(probes)(
  "%s with %j answers %i",
  async (route, { version = "", ...more }: { version?: string }, status, body) => {
    // The rest is spread last, so a row's own address or key replaces the good one. The version is
    // only appended to the provider's address, as in "/v1/", which must give the same list as no
    // version.
    const answer = await service.call("POST", `/api/models/${route}`, {
      baseUrl: provider.url + version,
      apiKey: "secret-key",
      ...more,
    });
    expect(answer).toEqual({ status, body });
  },
);

test("odd servers get one clear sentence each, and no other host sees the key", async () => {
  const heard: string[] = [];
  // Notes the headers of whatever reaches it. The redirect points here, so the list stays empty
  // only if the service doesn't follow it.
  const other = createServer((request, response) => {
    heard.push(JSON.stringify(request.headers));
    response.end("[]");
  });
  const answers: Record<string, (response: ServerResponse) => void> = {
    moved: (response) => response.writeHead(302, { location: addressOf(other) }).end(),
    page: (response) => response.end("<!doctype html><title>Welcome</title>"),
    nothing: (response) => response.writeHead(404).end('{"error":"nothing"}'),
    echo: (response) => response.writeHead(500).end('{"error":"secret-key is odd"}'),
    // Each finished write starts the next, so the body never ends until the reader hangs up. The
    // service has to give up by itself.
    endless: (response) => {
      const write = () => response.destroyed || response.write("x".repeat(1_000_000), write);
      write();
    },
    holes: (response) => response.end('{"data":[null,{"id":"whole"}]}'),
  };
  // The first part of the path picks the answer: "/moved/models" splits into "", "moved",
  // "models", and index 1 is taken.
  const odd = createServer(({ url = "" }, response) => answers[url.split("/")[1] ?? ""]?.(response));
  for (const server of [other, odd]) await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const codes: Record<string, string | undefined> = {};
  for (const path of Object.keys(answers)) {
    const address = { baseUrl: `${addressOf(odd)}/${path}`, apiKey: "secret-key" };
    const { body } = await service.call("POST", "/api/models/fetch", { ...address, protocol: "openai" });
    expect(JSON.stringify(body)).not.toContain("secret-key");
    // A failure is noted by its code, a success by its first model. For "holes" that is "whole",
    // which shows that the null before it was skipped.
    codes[path] = body.code ?? body.models[0].id;
    const detected = await service.call("POST", "/api/models/detect", address);
    codes[`${path}, protocol`] = detected.body.code ?? detected.body.protocol;
  }
  expect(codes).toEqual({
    moved: "provider_moved",
    "moved, protocol": "provider_moved",
    page: "provider_web_page",
    "page, protocol": "provider_web_page",
    nothing: "provider_no_list",
    "nothing, protocol": "provider_not_there",
    echo: "provider_no_list",
    "echo, protocol": "unknown",
    endless: "provider_unreachable",
    "endless, protocol": "provider_unreachable",
    holes: "whole",
    "holes, protocol": "unknown",
  });
  expect(heard).toEqual([]);
  // Closing alone would wait for connections that are still open, so they are cut as well.
  for (const server of [other, odd]) server.close().closeAllConnections();
});

/**
 * Works only once the server listens, since before that it has no address to read a port from.
 */
function addressOf(server: Server): string {
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
