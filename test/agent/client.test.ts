/*
 * Checks the requests that the service clients send and how they report failures, against an HTTP
 * server on this machine. One server is started for all the tests. Its callback keeps each
 * exchange in `last` and passes it to `answer`, so a test has to set `answer` before it makes a
 * call, and what it sets stays until the next assignment. The tests share both variables and must
 * therefore run one after the other.
 */
import "./page-globals.ts";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type AcpApiClient, createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import {
  getErrorMessage,
  isDuplicateWorkspacePathError,
  isNonRetryableHttpError,
} from "#service-client/client/service-errors.ts";
import { createServiceClients, type ServiceClients } from "#service-client/client-context.ts";
import { type Exchange, startScriptedService } from "./scripted-service.ts";

let service: Awaited<ReturnType<typeof startScriptedService>>;
let last: Exchange | undefined;
let answer: (exchange: Exchange) => void;
let client: AcpApiClient;
let models: ServiceClients["models"];
let others: ServiceClients;

beforeAll(async () => {
  service = await startScriptedService((exchange) => {
    last = exchange;
    answer(exchange);
  });
  // The slash at the end is deliberate input: a client that merely joined the strings would ask
  // for `//api/...`, and the paths below wouldn't match.
  client = createAcpApiClient({ baseUrl: `${service.origin}/` });
  others = createServiceClients(service.origin);
  models = others.models;
});
afterAll(() => service.stop());

/**
 * Each row holds the expected request line, the call and the expected body. A row without a body
 * expects `undefined`, which is what the server reports when a request has no JSON content type.
 */
const calls: [string, () => Promise<unknown>, unknown?][] = [
  [
    "GET /api/agents/a%2Fb/session-info?cwd=%2Fmy%20work",
    () => client.getAgentSessionInfo("a/b", "/my work"),
  ],
  ["GET /api/agents/a/session-info", () => client.getAgentSessionInfo("a", "")],
  ["GET /api/conversations?offset=0&limit=5&workspace=w", () => client.listConversations(0, 5, "w")],
  ["GET /api/conversations?offset=5&limit=5", () => client.listConversations(5, 5)],
  [
    "GET /api/conversations/search?q=100%25%20%26&offset=0&limit=20",
    () => client.searchConversations("100% &", 0, 20),
  ],
  [
    "POST /api/conversations",
    () => client.createConversation({ cwd: "/w", mcpServers: [], extra: { workspace: "/other" } }),
    {
      type: "acp",
      name: "/w",
      extra: { workspace: "/other" },
      acp: { cwd: "/w", mcpServers: [], extra: { workspace: "/other" } },
    },
  ],
  [
    "POST /api/conversations/c/elicitation",
    () => client.respondElicitation("c", "r", "cancel"),
    { requestId: "r", action: "cancel" },
  ],
  [
    "DELETE /api/git/worktrees",
    () => client.removeWorktree({ cwd: "/w", path: "/t" }),
    { cwd: "/w", path: "/t" },
  ],
  ["GET /api/git/diff?cwd=%2Fw&path=a&staged=0", () => client.getFileDiff("/w", "a", false)],
  ["GET /api/git/log?cwd=%2Fw", () => client.getLog("/w", 0)],
  ["PUT /api/models/default", () => models.setDefaultModel(null), { ref: null }],
  ["DELETE /api/models/providers/my%20own", () => models.deleteProvider("my own")],
  ["POST /api/skills/my%20own/enable", () => others.skills.enableSkill("my own")],
  [
    "PUT /api/plugins/vantrel/models/a%2Fb/enabled",
    () => others.plugin.setPluginModelEnabled("vantrel", "a/b", false),
    { enabled: false },
  ],
];

test.each(calls)("%s", async (request, call, body) => {
  answer = (exchange) => exchange.answer({});
  await call();
  // `URLSearchParams` prints a space as `+`, the table as `%20`. A real plus sign is printed as
  // `%2B`, so the replacement touches spaces only: "100% &" becomes `100%25+%26` and then
  // `100%25%20%26`.
  const query = last?.query.size ? `?${last.query.toString().replaceAll("+", "%20")}` : "";
  expect(`${last?.method} ${last?.path}${query}`).toBe(request);
  expect(last?.body).toEqual(body);
});

test("a failed call tells what the service says, and whether to ask again", async () => {
  // The rejection is turned into a value, so that the error itself can be examined.
  const failure = async (status: number, body: unknown) => {
    answer = (exchange) => exchange.answer(body, status);
    return client.listWorkspaces().catch((error: unknown) => error);
  };
  const taken = await failure(409, { error: "This folder has a project.", code: "duplicate_workspace_path" });
  expect(getErrorMessage(taken)).toBe("This folder has a project.");
  expect(isDuplicateWorkspacePathError(taken)).toBe(true);
  // Without a body there are no words of the service to show, so the message is made from the
  // method, path and status.
  expect(getErrorMessage(await failure(500, undefined))).toBe("GET /api/workspaces failed with status 500");
  for (const [status, isFinal] of [
    [404, true],
    [408, false],
    [429, false],
    [503, false],
  ] as const) {
    expect(isNonRetryableHttpError(await failure(status, undefined))).toBe(isFinal);
  }
  expect(isNonRetryableHttpError(new TypeError("Failed to fetch"))).toBe(false);
});

test("an empty answer is no value, and a settings call takes nothing but JSON", async () => {
  answer = (exchange) => exchange.answer(undefined);
  expect(await client.getPendingRequest("c")).toBeUndefined();
  // `open()` returns undefined, so `??` goes on to `end()`: a 200 answer with an event stream's
  // content type and no content.
  answer = (exchange) => exchange.open() ?? exchange.end();
  await expect(models.getModels()).rejects.toThrow("返回了非 JSON 响应(content-type: text/event-stream)");
  answer = (exchange) => exchange.answer(undefined, 204);
  expect(await models.getModels()).toBeUndefined();
  answer = (exchange) => exchange.answer({}, 502);
  await expect(models.setEnabled([])).rejects.toThrow("PUT /api/models/enabled failed: 502");
});
