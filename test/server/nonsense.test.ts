/** Whatever pages, agents and files say, the service answers in words and lives on. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import type { AcpEvent } from "#service-api/events.ts";
import { readFrames } from "../fixtures/events.ts";
import { startService, type TestService } from "../fixtures/service.ts";

let service: TestService;
let conversation: string;
// One service and one conversation serve the whole file, so harm done by one test shows up in
// those after it.
beforeAll(async () => {
  service = await startService();
  const { body } = await service.call("POST", "/api/conversations", { extra: { workspace: "" } });
  conversation = body.id;
});
// The same process id after each test means that the first process is still the one answering, and
// hasn't been replaced after a crash.
afterEach(async () => {
  expect((await service.call("GET", "/api/health")).body.pid).toBe(service.process.pid);
  expect(service.log()).not.toContain("http.failed");
});
afterAll(() => service.stop());

/**
 * The id is known only after the setup, so the tables below write ID and it is filled in here, at
 * the first place where it occurs.
 */
const call = (method: string, path: string, body?: unknown) =>
  service.call(method, path.replace("ID", conversation), body);

/**
 * Puts one scene on each line of a single message and reads the stream to its end. The result is
 * the last frame, which tells how the turn ended, or undefined if there was none.
 */
async function send(...scenes: string[]) {
  const response = await fetch(`${service.origin}/api/conversations/${conversation}/messages`, {
    method: "POST",
    body: JSON.stringify({ content: scenes.join("\n") }),
  });
  let last: AcpEvent | undefined;
  for await (const frame of readFrames(response)) last = frame;
  return last;
}

/**
 * One method and path per line. Some paths name things that don't exist, and still 400 is expected
 * there, so the body has to be judged before the thing is looked up.
 */
const routes = `
  POST /api/agents
  PATCH /api/agents/gone
  PUT /api/agents/active
  POST /api/conversations
  PATCH /api/conversations/ID
  POST /api/conversations/ID/permission
  POST /api/conversations/ID/elicitation
  POST /api/conversations/ID/config-option
  POST /api/file-history/pre-edit?session=x
  POST /api/file-history/post-edit?session=x
  POST /api/git/checkout
  POST /api/git/commit
  POST /api/git/push
  POST /api/git/worktrees/derive
  POST /api/git/worktrees/open
  DELETE /api/git/worktrees
  POST /api/models/providers
  PATCH /api/models/providers/gone
  PUT /api/models/default
  PUT /api/models/small
  PUT /api/models/anthropic
  PUT /api/models/enabled
  POST /api/models/fetch
  POST /api/models/detect
  POST /api/workspaces
  PATCH /api/workspaces/gone`;
/**
 * Every name is sent with the number 5 to every route. A route needs to know just one of them to
 * have something to refuse.
 */
const FIELDS =
  "name command args env extra requestId optionId configId value tool_input cwd branch path baseUrl apiKey ref ids agentId";
test("a body that can't be right is refused with the name of the field", async () => {
  const wrong = Object.fromEntries(FIELDS.split(" ").map((name) => [name, 5]));
  for (const route of routes.trim().split("\n")) {
    const [method = "", path = ""] = route.trim().split(" ");
    // Nothing at all, broken JSON, and two valid JSON values that aren't objects with fields.
    for (const body of ["", "{", "null", "[]"]) expect((await call(method, path, body)).status).toBe(400);
    const { status, body } = await call(method, path, wrong);
    // The route is compared along with the answer so that a failure in the loop says where it
    // happened.
    expect([route, status, body.error]).toEqual([
      route,
      400,
      expect.stringMatching(/^[a-z]\w*: This must be a [a-z]+\.$/i),
    ]);
  }
});

/**
 * Among these are a percent sequence that can't be decoded, which must end as an unknown
 * conversation, and "--all", which git would take for an option where a commit is expected.
 */
const requests: [method: string, path: string, body: unknown, status: number, error: string][] = [
  ["GET", "/api/conversations?limit=many", undefined, 400, "limit: This must be a whole number."],
  ["GET", "/api/conversations/search?q=a&offset=-1", undefined, 400, "offset: This must be a whole number."],
  ["GET", "/api/conversations/%E0%A4%A", undefined, 404, "This conversation no longer exists."],
  [
    "POST",
    "/api/conversations",
    { extra: { workspace: "here" } },
    400,
    "extra.workspace: This must be the full path of a file or folder.",
  ],
  [
    "POST",
    "/api/conversations/ID/elicitation",
    { requestId: "x", action: "maybe" },
    400,
    'action: This must be one of ["accept","cancel"].',
  ],
  ["GET", "/api/git/status", undefined, 400, "cwd: This is missing."],
  ["GET", "/api/git/status?cwd=/tmp%00", undefined, 400, "cwd: This holds a character that can't be used."],
  ["GET", "/api/git/commit-detail/--all?cwd=/tmp", undefined, 400, "sha: This is not the name of a commit."],
  [
    "GET",
    "/api/agents/stand-in/session-info?cwd=here",
    undefined,
    400,
    "cwd: This must be the full path of a file or folder.",
  ],
  [
    "POST",
    "/api/agents",
    { name: "x", command: "x", args: [], env: { "A=B": "" } },
    400,
    "env.A=B: This can't be the name of a variable.",
  ],
];
test.each(requests)("%s %s is refused in words", async (method, path, body, status, error) => {
  expect(await call(method, path, body)).toEqual({ status, body: expect.objectContaining({ error }) });
});

const kinds = `agent_message_chunk agent_thought_chunk user_message_chunk tool_call tool_call_update plan usage_update
  session_info_update available_commands_update config_option_update current_mode_update`;
/**
 * Wrong in different depths: plain values, empty containers, a list with a null in it, and objects
 * that look right until their inner value is read.
 */
const odd = [5, "x", null, [], [null, 5], {}, { type: "text", text: 5 }, { claudeCode: 5 }];
const UPDATE_FIELDS =
  "content messageId toolCallId title status kind locations rawInput _meta entries availableCommands configOptions currentModeId";
test("an agent that speaks nonsense ends its turn, and the conversation can be read and goes on", async () => {
  // For each kind and odd value there is one update with all fields wrong, and one for each field
  // alone, so that an early refusal of one field can't hide trouble with another. That makes 11
  // kinds × 8 values × (1 + 13) = 1232 updates. The good toolCallId is overwritten when that field
  // is the one under test.
  const updates = kinds
    .split(/\s+/)
    .flatMap((sessionUpdate) =>
      odd.flatMap((value) => [
        { sessionUpdate, ...Object.fromEntries(UPDATE_FIELDS.split(" ").map((name) => [name, value])) },
        ...UPDATE_FIELDS.split(" ").map((name) => ({ sessionUpdate, toolCallId: "t", [name]: value })),
      ]),
    );
  // They all go through one turn, and the plain sentence at the end must still get into the
  // transcript, where it is looked for below.
  const end = await send(...updates.map((update) => `update ${JSON.stringify(update)}`), "say Fine");
  expect(end).toMatchObject({ name: "session/prompt/complete" });
  // Requests that the agent makes of the service, the last with a method that doesn't exist. All
  // have a number where their parameters belong.
  const requests = ["session/request_permission", "elicitation/create", "fs/read_text_file", "nothing"];
  await send(...requests.map((method) => `raw {"jsonrpc":"2.0","id":"x","method":"${method}","params":5}`));
  // Among these is the answer to the prompt.
  const answers = [...Array(20).keys()].map((id) => ({ jsonrpc: "2.0", id, result: { stopReason: {} } }));
  // The ids 0 to 19 are tried because the agent's script doesn't know which one the prompt has.
  // The wait holds back the agent's real answer, so that the false one, whose stop reason is an
  // object, comes first.
  expect(await send(...answers.map((answer) => `raw ${JSON.stringify(answer)}`), "wait 1s")).toMatchObject({
    name: "session/prompt/complete",
  });
  expect(await send("say Again")).toMatchObject({ payload: { response: { stopReason: "end_turn" } } });
  const { body } = await call("GET", "/api/conversations/ID/messages");
  expect(JSON.stringify(body)).toContain("Fine");
  expect((await call("GET", "/api/conversations/ID")).status).toBe(200);
});

test("nonsense in the settings file is passed over", async () => {
  const file = join(service.home, ".orvek", "settings.json");
  const provider = { baseUrl: 5, apiKey: {}, models: "x", modelOptions: 5, protocol: "smoke" };
  // Goes from values that aren't a section at all to one that is half right, where good names
  // stand beside a number and null and a provider has nothing but unusable fields.
  for (const value of [
    5,
    "x",
    [],
    { enabled: "x", providers: [], defaultModel: 5 },
    { enabled: ["a", "b", 5, null], providers: { a: provider, b: null }, defaultModel: { providerId: "a" } },
  ]) {
    // The same value goes into four sections, so each also meets shapes that were meant for
    // another.
    const settings = { enterprise: value, activeAgent: value, agents: value, models: value };
    writeFileSync(file, JSON.stringify(settings));
    for (const path of ["models", "models/effective", "agents", "agents/config", "account/state"]) {
      expect([path, (await call("GET", `/api/${path}`)).status]).toEqual([path, 200]);
    }
    // Reading the settings isn't all: a turn has to run with them too.
    expect(await send("say Hello")).toMatchObject({ name: "session/prompt/complete" });
  }
});
