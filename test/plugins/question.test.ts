/** An agent that doesn't know on asks its user, waits for him, and goes on with what he has said. */

import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { PROGRESS_EVERY_MS } from "#harness/tool-servers/signs-of-progress.ts";
import type { ElicitationAnswer } from "#harness/tool-servers/user-form.ts";
import { questionPlugin } from "#plugins/question/plugin.ts";
import { startServiceWithAgents } from "../fixtures/agents-service.ts";
import { scratchFolder, type TestService } from "../fixtures/service.ts";

/**
 * The header comes back as the message of the form in the last test. Answers refer to a question
 * by its place: question_0, question_1 and so on.
 */
const COLOUR = {
  question: "Which colour?",
  header: "Colour",
  options: [{ label: "Red" }, { label: "Blue" }],
};
const NO_ANSWER = /dismissed the question without answering/;

/**
 * Uses the plug-in's real route with a port that stands in for the user's side. The port knows
 * just the conversation c1 and gives null for others, which is how an unknown conversation is
 * brought about. The form stays open until the test calls answer, and respondElicitation records
 * when it is withdrawn.
 */
function openServer() {
  const answer = Promise.withResolvers<ElicitationAnswer>();
  const port = {
    createExternalElicitation: vi.fn((id: string) =>
      id === "c1" ? { requestId: "r1", answer: answer.promise } : null,
    ),
    respondElicitation: vi.fn(),
  };
  const route = questionPlugin.toolMcp?.createRoute({ question: port });
  // A string is sent as it stands, so that broken JSON can be posted too. Given headers come after
  // the default one and can thus replace the conversation id.
  const post = async (body: unknown, headers: Record<string, string> = {}) =>
    (await route?.request("/mcp", {
      method: "POST",
      headers: { "x-orvek-conversation-id": "c1", ...headers },
      body: typeof body === "string" ? body : JSON.stringify(body),
    })) as Response;
  // The id 7 is what a cancellation has to name to reach this call.
  const ask = (input: unknown, headers?: Record<string, string>) =>
    post({ id: 7, method: "tools/call", params: { name: "ask_user_question", arguments: input } }, headers);
  return { port, post, ask, answer: answer.resolve };
}

// Here and not at the end of a test, so that a failed expectation doesn't leave the fake clock to
// the next test.
afterEach(() => void vi.useRealTimers());

test("whoever waits for the user sees that the call is alive, and gets his answer", async () => {
  // Has to come before the call, or the interval that sends signs of progress would run on the
  // real clock.
  vi.useFakeTimers();
  const { post, answer } = openServer();
  const params = {
    name: "ask_user_question",
    arguments: { questions: [COLOUR] },
    _meta: { progressToken: "p" },
  };
  // The call carries a progress token and accepts an event stream, so the response is there before
  // the user has answered and events can precede the result.
  const response = await post(
    { id: 7, method: "tools/call", params },
    { accept: "application/json, text/event-stream" },
  );
  const events = response.body?.pipeThrough(new TextDecoderStream()).getReader();
  for (const progress of [1, 2]) {
    // The read is begun before the clock moves and awaited after it, since the event doesn't come
    // until the interval has passed.
    const next = events?.read();
    await vi.advanceTimersByTimeAsync(PROGRESS_EVERY_MS);
    expect((await next)?.value).toContain(`"params":{"progressToken":"p","progress":${progress}}`);
  }
  answer({ action: "accept", content: { question_0: "Red" } });
  // The result is JSON inside the event, so the quotation marks in the text arrive escaped.
  // Stringifying the expected text gives the same escapes.
  expect((await events?.read())?.value).toContain(JSON.stringify('"Which colour?" = "Red"'));
  expect((await events?.read())?.done).toBe(true);
});

test("the user's own words count before his choice, and several choices stand in one line", async () => {
  const { ask, answer } = openServer();
  // Answered in advance: the promise is already resolved when the form is opened, so ask needs no
  // clock.
  answer({
    action: "accept",
    content: { question_0: "Red", question_0_custom: " Green ", question_1: ["Red", "Blue"] },
  });
  const questions = [
    COLOUR,
    { ...COLOUR, question: "Which ones?", multiSelect: true },
    { ...COLOUR, question: "?" },
  ];
  // Three questions, three lines. For the first, " Green " is trimmed and beats the chosen "Red",
  // the second joins its array to "Red, Blue", and the third has no entry under question_2 and
  // becomes an empty text.
  const { result } = await (await ask({ questions })).json();
  expect(result.content[0].text).toBe('"Which colour?" = "Green"\n"Which ones?" = "Red, Blue"\n"?" = ""');
});

// The last column is how long the form stays open in milliseconds, and 0 marks the case that is
// ended by a cancellation instead of the clock. The header with 110000 shortens the wait from
// 240000.
test.each([
  ["the agent cancels", {}, 0],
  ["nobody answers for four minutes", {}, 240_000],
  ["Codex is about to give up", { "x-orvek-patience-ms": "110000" }, 110_000],
])("the form goes when %s", async (_when, headers, waitMs) => {
  vi.useFakeTimers();
  const { port, post, ask } = openServer();
  const asked = ask({ questions: [COLOUR] }, headers);
  // Stops one millisecond short of the limit, at 239999 or 109999, to show that the form isn't
  // withdrawn early. The cancelling case advances by 0.
  await vi.advanceTimersByTimeAsync(Math.max(0, waitMs - 1));
  expect(port.respondElicitation).not.toHaveBeenCalled();
  if (waitMs === 0) {
    const cancelling = { method: "notifications/cancelled", params: { requestId: 7 } };
    // The same request id from another conversation must have no effect, because ids are chosen by
    // each agent and may coincide.
    await post(cancelling, { "x-orvek-conversation-id": "another" });
    expect(port.respondElicitation).not.toHaveBeenCalled();
    expect((await post(cancelling)).status).toBe(202);
  }
  // The missing millisecond: 239999 + 1 reaches the limit of 240000. In the cancelling case the
  // form is already on its way out.
  await vi.advanceTimersByTimeAsync(1);
  expect(port.respondElicitation).toHaveBeenCalledExactlyOnceWith("c1", "r1", "cancel");
  // The agent still gets an ordinary result, which tells it in words that no answer came, so its
  // call doesn't hang.
  expect((await (await asked).json()).result.content[0].text).toMatch(NO_ANSWER);
});

test("what is wrong with a call is told to the agent", async () => {
  const { post, ask } = openServer();
  // Mistakes in the arguments come back as the text of a tool result, where the model can read
  // them and try again.
  const textOf = async (response: Response) => (await response.json()).result.content[0].text;
  expect(await textOf(await ask({ questions: [] }))).toBe("questions must be a non-empty array");
  expect(await textOf(await ask({ questions: [{ ...COLOUR, options: [{ label: " " }] }] }))).toBe(
    "questions[0].options[0].label must be a non-empty string",
  );
  expect(await textOf(await ask({ questions: [COLOUR] }, { "x-orvek-conversation-id": "gone" }))).toBe(
    "unknown conversation: gone",
  );
  // Below the level of tools the protocol answers: unreadable JSON gets 400, notifications alone
  // get 202 as they expect no reply, and an unsupported method gets JSON-RPC's code -32601.
  expect((await post("{")).status).toBe(400);
  expect((await post([{ method: "notifications/initialized" }])).status).toBe(202);
  expect((await (await post({ id: 1, method: "resources/list" })).json()).error.code).toBe(-32601);
});

let service: TestService;
let stop: () => Promise<void>;
beforeAll(async () => {
  ({ service, stop } = await startServiceWithAgents());
});
afterAll(() => stop());

// The same tool has another name in each agent, as each joins server and tool name in its own way.
test.each([
  ["claude-code", "mcp__orvek-question__ask_user_question"],
  ["opencode", "orvek-question_ask_user_question"],
  ["pi", "mcp__orvek_question__ask_user_question"],
])("%s asks without asking whether it may, and Stop withdraws its form", async (backend, tool) => {
  const { body } = await service.call("POST", "/api/conversations", {
    name: "",
    extra: { backend, workspace: scratchFolder() },
  });
  const address = `/api/conversations/${body.id}`;
  // Resolves when the whole response has been read, thus at the end of the turn. Callers must not
  // await it before they have answered or stopped the form.
  const say = async () => {
    const content = `Call ${tool} ${JSON.stringify({ questions: [COLOUR] })}`;
    const response = await fetch(`${service.origin}${address}/messages`, {
      method: "POST",
      body: JSON.stringify({ content }),
    });
    return response.text();
  };
  // The service answers 204 while no request is open, so this repeats until there is one.
  const pending = () =>
    vi.waitFor(async () => {
      const { status, body } = await service.call("GET", `${address}/pending-request`);
      expect(status).toBe(200);
      return body;
    });

  await service.call("GET", `${address}/session-info`);
  const turn = say();
  const { kind, requestId, message } = await pending();
  // The first request to appear is the question itself. Had the agent asked for permission first,
  // another kind would stand here.
  expect({ kind, message }).toEqual({ kind: "elicitation", message: "Colour" });
  await service.call("POST", `${address}/elicitation`, {
    requestId,
    action: "accept",
    content: { question_0: "Blue" },
  });
  // The stream carries the result as JSON within JSON, so a backslash stands before the quotation
  // mark.
  expect(await turn).toContain(String.raw`= \"Blue`);

  const stopped = say();
  await pending();
  // Stopping the turn has to do two things: end the stream as cancelled, and withdraw the form, so
  // that nothing is pending afterwards.
  await service.call("POST", `${address}/cancel`);
  expect(await stopped).toContain('"stopReason":"cancelled"');
  expect((await service.call("GET", `${address}/pending-request`)).status).toBe(204);
});
