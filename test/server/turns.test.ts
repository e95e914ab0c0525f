import "../agent/page-globals.ts";
import { rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { AcpEvent } from "#service-api/events.ts";
import type { ConversationMessage } from "#service-api/messages.ts";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { applySessionUpdate } from "#transcript/session-update.ts";
import { readEvents, readFrames } from "../fixtures/events.ts";
import { standInAgent, startService, type TestService } from "../fixtures/service.ts";

/**
 * Handed to one service as its limit and also found in the expected message, where 3000 ms reads
 * "3 seconds". Changing it means changing that text.
 */
const SILENCE_LIMIT_MS = 3000;

let service: TestService;
let client: ReturnType<typeof createAcpApiClient>;
beforeAll(async () => {
  service = await startService({
    agents: [
      standInAgent(),
      { ...standInAgent("--dies", "No licence."), id: "dying" },
      { ...standInAgent("--slow-session", "2s"), id: "slow" },
      { ...standInAgent("--slow-options", "1s"), id: "slow-options" },
      { ...standInAgent("--memory", "lost"), id: "forgetful" },
    ],
  });
  // Made only now because the origin is known once the service has started.
  client = createAcpApiClient({ baseUrl: service.origin });
});
afterAll(() => service.stop());

const create = async (backend = "stand-in", on = client) =>
  (await on.createConversation({ backend, cwd: "", mcpServers: [], name: "Test" })).id;

/** Sends a prompt as a window does, and answers how that ended for it. */
async function send(id: string, text: string, events: AcpEvent[] = [], on = client) {
  // A turn that fails makes `streamMessage` throw. The error is turned into a plain object so that
  // good and bad ends can be compared alike, and fields it doesn't have are left out: a refused
  // prompt gives a message alone.
  const prompt = [{ type: "text", text }];
  try {
    const response = await on.streamMessage(id, { prompt }, { onEvent: (event) => void events.push(event) });
    return { stopReason: response.stopReason };
  } catch (error) {
    const { message, stopReason, errorKind } = error as Record<string, unknown>;
    return { message, ...(stopReason ? { stopReason } : {}), ...(errorKind ? { errorKind } : {}) };
  }
}

/**
 * Gives undefined as long as there is no answer, so it can serve as the condition of a wait.
 */
const lastAnswer = async (id: string, on = client) =>
  (await on.getMessages(id)).findLast((message) => message.type === "assistant");

/**
 * One way for a turn to end, seen from three sides: by the sender, in the transcript and in the
 * conversation's status.
 */
interface End {
  agent?: string;
  prompt: string;
  /** What the user does meanwhile. */
  meanwhile?: (id: string) => Promise<unknown>;
  /**
   * Must match as a whole, so a surplus field such as an `errorKind` fails the test.
   */
  told: object;
  /**
   * Needs to match in part only; other fields of the stored answer are ignored.
   */
  stored: object;
  status: string;
}

const cancel = async (id: string) => {
  // Waits until part of the answer is stored. A cancel before that could leave an empty answer
  // where "Half" is expected.
  await vi.waitUntil(() => lastAnswer(id));
  await client.cancelTurn(id, id);
};
/**
 * The sides may name an end differently: a cancel is "cancelled" for the sender, "user_cancel" in
 * the transcript and "interrupted" as a status. "max_tokens" is stored as "unknown", and the
 * conversation is idle afterwards as after a good end.
 */
const ends: Record<string, End> = {
  "a good end": {
    prompt: "say Done",
    told: { stopReason: "end_turn" },
    stored: { content: "Done", isFinal: true, status: "completed" },
    status: "idle",
  },
  "an end at the model's limit": {
    prompt: "say Half\nstop max_tokens",
    told: { stopReason: "max_tokens" },
    stored: { content: "Half", stopReason: "unknown" },
    status: "idle",
  },
  "the user's cancel": {
    prompt: "say Half\nsilence",
    meanwhile: cancel,
    told: { stopReason: "cancelled" },
    stored: { content: "Half", stopReason: "user_cancel" },
    status: "interrupted",
  },
  "a cancel that the agent ignores": {
    prompt: "ignore-cancel\nsay Half\nsilence",
    meanwhile: cancel,
    told: { stopReason: "cancelled" },
    stored: { content: "Half", stopReason: "user_cancel" },
    status: "interrupted",
  },
  "a cancel while the agent still starts": {
    agent: "slow",
    prompt: "say Never",
    // Doesn't use `cancel`, which waits for words of the agent: this one takes 2 s to open its
    // session, and the turn must end before it has said anything.
    meanwhile: (id) => client.cancelTurn(id, id),
    told: { stopReason: "cancelled" },
    stored: { content: "", stopReason: "user_cancel" },
    status: "interrupted",
  },
  "a failure of the agent": {
    prompt: 'say Half\nfail API Error: 401 {"error":"bad key"}',
    told: {
      message: 'API Error: 401 {"error":"bad key"}',
      stopReason: "error",
      errorKind: "model_auth_failed",
    },
    stored: { content: "Half", stopReason: "error", errorKind: "model_auth_failed" },
    status: "failed",
  },
  "a failure before the first word": {
    prompt: "fail No model",
    told: { message: "No model", stopReason: "error" },
    stored: { content: "", stopReason: "error", error: "No model" },
    status: "failed",
  },
  "the agent's death": {
    prompt: "say Half\nexit 3 Out of memory",
    told: { message: expect.stringContaining("Out of memory"), stopReason: "disconnect" },
    stored: { content: "Half", stopReason: "disconnect" },
    status: "failed",
  },
  "an agent that does not start": {
    agent: "dying",
    prompt: "say Never",
    told: { message: expect.stringContaining("No licence."), stopReason: "error" },
    stored: { content: "", stopReason: "error", error: expect.stringContaining("No licence.") },
    status: "failed",
  },
};
test.concurrent.each(Object.entries(ends))(
  "a turn ends with %s",
  async (_name, { agent, prompt, meanwhile, told, stored, status }) => {
    const id = await create(agent);
    const events: AcpEvent[] = [];
    const answered = send(id, prompt, events);
    // A cancel sent before the turn runs would have nothing to end.
    if (meanwhile) await vi.waitUntil(async () => (await client.getConversation(id)).status === "running");
    await meanwhile?.(id);
    expect(await answered).toEqual(told);
    const answer = await lastAnswer(id);
    // The stored answer is "completed" however the turn ended; only `stopReason` and `error` tell
    // the difference.
    expect(answer).toMatchObject({ status: "completed", ...stored });
    // `toMatchObject` overlooks surplus fields, so the absence of a stop reason after a good end
    // needs a check of its own.
    if (!("stopReason" in stored)) expect(answer).not.toHaveProperty("stopReason");
    expect((await client.getConversation(id)).status).toBe(status);
    // Whatever happened, the conversation goes on.
    if (agent !== "dying") expect(await send(id, "say Again")).toMatchObject({ stopReason: "end_turn" });
  },
);

/** Without what only the service or only a window knows. */
function comparable(messages: ConversationMessage[]) {
  return messages.map((message) => {
    const { id, createdAt, updatedAt, isFinal, status, ...rest } = message as unknown as Record<
      string,
      unknown
    >;
    // Only a tool call's status is part of the comparison, as it says what became of the call. For
    // other messages it is levelled to one word.
    const known = { ...rest, status: message.type === "tool_call" ? status : "settled" };
    // The turn's id is replaced in the whole JSON text, so fields that merely contain it become
    // equal too. The streamed side has "streamed" for an id, so no script may use that word. The
    // round trip also drops fields that are undefined.
    return JSON.parse(JSON.stringify(known).replaceAll(String(rest.turnId), "T"));
  });
}

const scripts = [
  "think One\\ntwo\nsay Hello \nsay world\nthink Again\nsay End 🙂",
  "plan +One; >Two; Three\nsay Text\nplan +One; +Two; >Three\nsay more",
  "say Look\nrun printf 'a\\nb'; sleep 0.1; printf c\nsay Done",
  "write notes.md Hello\nread notes.md\nsubagent explorer I have looked\nsay Done",
  'update {"sessionUpdate":"agent_message_chunk","messageId":"m","content":{"type":"text","text":"A"}}\nthink x\nupdate {"sessionUpdate":"agent_message_chunk","messageId":"m","content":{"type":"text","text":"B"}}',
  'update {"sessionUpdate":"agent_message_chunk","content":{"type":"text","text":"A\\u0000 \\u001b[1m\\ud83d"}}\nwait 400ms\nupdate {"sessionUpdate":"agent_message_chunk","content":{"type":"text","text":"\\ude42 \\"B\\""}}',
  "flood 3MB\nsay end",
];
test.concurrent.each(scripts)("what is stored equals what was streamed: %s", async (script) => {
  const id = await create();
  const events: AcpEvent[] = [];
  await send(id, script, events);
  // Builds a transcript from the streamed updates alone, each applied to the result of the one
  // before, so their order matters.
  let state = { messages: [] as ConversationMessage[] };
  for (const { name, payload } of events) {
    if (name !== "session/update") continue;
    state = applySessionUpdate(state, (payload as { update: unknown }).update, {
      turnId: "streamed",
      now: Date.now,
    }).state;
  }
  // The prompt is stored as the first message, but the loop above skips the event that tells of
  // it, so it is checked apart.
  const [prompt, ...stored] = await client.getMessages(id);
  expect(prompt).toMatchObject({ type: "user", content: script, status: "sent" });
  expect(comparable(stored)).toEqual(comparable(state.messages));
});

test("a permission is asked of every window, and the first answer counts", async () => {
  const id = await create();
  // Opened before the prompt, so that no change of status is missed, and read only at the end of
  // the test.
  const stream = await fetch(`${service.origin}/api/events`);
  const answered = send(id, "ask-permission echo ran\nask-permission echo second\nsay Done");
  const first = await vi.waitUntil(() => client.getPendingRequest(id));
  expect(first).toMatchObject({ kind: "permission", sessionId: id, toolCall: { title: "echo ran" } });
  expect((await client.getConversation(id)).status).toBe("waiting_approval");
  await client.respondPermission(id, first.requestId, "allow");
  // Another window was slower, and a form can't answer a permission.
  await client.respondPermission(id, first.requestId, "reject");
  // The late "reject" above named the first request. Were it taken for the second one, nothing
  // would be pending here and the wait would fail.
  const second = await vi.waitUntil(() => client.getPendingRequest(id));
  await client.respondElicitation(id, second.requestId, "accept", {});
  // The form's answer has not settled the permission: the same request is still open.
  expect(await client.getPendingRequest(id)).toMatchObject({ requestId: second.requestId });
  await client.respondPermission(id, second.requestId, "reject");
  expect(await answered).toEqual({ stopReason: "end_turn" });
  const calls = (await client.getMessages(id)).filter((message) => message.type === "tool_call");
  // The first call was allowed and ran; the second was refused and counts as failed.
  expect(calls.map(({ status }) => status)).toEqual(["completed", "failed"]);

  const statuses: string[] = [];
  for await (const { event, data } of readEvents(stream)) {
    const payload = JSON.parse(data);
    // The stream carries the events of the whole service, so those of other conversations are
    // passed over.
    if (event !== "conversation_status_changed" || payload.conversationId !== id) continue;
    expect(payload).toMatchObject({ name: "Test", userText: expect.stringContaining("ask-permission") });
    statuses.push(payload.status);
    if (payload.status === "idle") break;
  }
  const asked = ["waiting_approval", "running"];
  // Two questions make six states: running, waiting, running, waiting, running, idle. A late or
  // unfit answer that changed the status would show up as an additional one.
  expect(statuses).toEqual(["running", ...asked, ...asked, "idle"]);
});

test("an agent's silence ends its turn, unless it waits for the user, whose words a form brings it", async () => {
  // A service of its own, since so short a limit would disturb the other tests.
  const impatient = await startService({ env: { ACP_TURN_INACTIVITY_MS: String(SILENCE_LIMIT_MS) } });
  const api = createAcpApiClient({ baseUrl: impatient.origin });
  const id = await create("stand-in", api);
  // The session's info is awaited before the prompt goes out, so the time this takes is not part
  // of the turn.
  const sendToRunningAgent = async (text: string) => {
    await api.getSessionInfo(id);
    return send(id, text, [], api);
  };
  const answered = sendToRunningAgent("ask Which colour? / Red / Blue");
  const request = await vi.waitUntil(() => api.getPendingRequest(id));
  expect(request).toMatchObject({ kind: "elicitation", message: "Which colour?" });
  expect((await api.getConversation(id)).status).toBe("waiting_reply");
  // 3500 ms of silence exceed the limit of 3000, but the turn is waiting for the user and has to
  // survive them.
  await pause(SILENCE_LIMIT_MS + 500);
  await api.respondElicitation(id, request.requestId, "accept", { question_0: "Blue" });
  expect(await answered).toEqual({ stopReason: "end_turn" });
  // The agent repeats what the form brought it, which shows that the chosen colour has reached it.
  const form = expect.stringContaining('{"question_0":"Blue"}');
  expect(await lastAnswer(id, api)).toMatchObject({ content: form });

  expect(await sendToRunningAgent("say Half\nsilence")).toEqual({
    message: "The agent has said nothing for 3 seconds and was stopped.",
    stopReason: "timeout",
  });
  const stored = { content: "Half", stopReason: "timeout", status: "completed" };
  expect(await lastAnswer(id, api)).toMatchObject(stored);
  expect((await api.getConversation(id)).status).toBe("failed");
  // The agent was stopped for its silence, yet the conversation takes the next prompt.
  expect(await sendToRunningAgent("say Again")).toEqual({ stopReason: "end_turn" });
  await impatient.stop();
});

test.each([
  "ask-permission echo never",
  // Some agents end as if nothing had been left to do.
  "ignore-cancel\nask-permission echo never",
])("a cancel withdraws what the agent still asks: %s", async (prompt) => {
  const id = await create();
  const answered = send(id, prompt);
  const { requestId } = await vi.waitUntil(() => client.getPendingRequest(id));
  await client.cancelTurn(id, id);
  expect(await answered).toEqual({ stopReason: "cancelled" });
  expect(await client.getPendingRequest(id)).toBeUndefined();
  // An answer to a request that has been withdrawn must be taken without an error; if the call
  // threw, the test would fail.
  await client.respondPermission(id, requestId, "allow");
});

test("a cancel at the very moment of the end leaves one end, on which everybody agrees", async () => {
  const id = await create();
  // Opened before the first turn, so it holds the ends of all turns. They are compared in one go
  // after the loop.
  const frames = readFrames(await fetch(`${service.origin}/api/conversations/${id}/events`));
  const told: unknown[] = [];
  // Each cancel comes a little later than the last one that was in time, and a little earlier than one that was not.
  let delay = 60;
  for (let turn = 0; turn < 40; turn++) {
    const answered = send(id, "say Done\nwait 50ms");
    await pause(delay);
    await client.cancelTurn(id, id);
    const { stopReason } = await answered;
    told.push(stopReason);
    // Closes in on the moment of the end: a cancel at 60 ms that was in time moves the next to 62,
    // and one that was too late moves it back by 2. The delay thus hovers where both ends are
    // possible.
    delay += stopReason === "cancelled" ? 2 : -2;
    const stored = await lastAnswer(id);
    const { status } = await client.getConversation(id);
    // Transcript and status must agree with what the sender was told, whichever side won the race.
    expect([stored?.type === "assistant" && stored.stopReason, status]).toEqual(
      stopReason === "cancelled" ? ["user_cancel", "interrupted"] : [undefined, "idle"],
    );
  }
  // Both ends must have occurred, or the cancels were never close to the moment that matters.
  expect(new Set(told)).toEqual(new Set(["cancelled", "end_turn"]));
  // One more turn marks the end of the stream's part in this. Whatever the 40 turns had to tell
  // comes before its end.
  await send(id, "say Last");
  const ends: unknown[] = [];
  for await (const { name, payload } of frames) {
    if (name === "session/prompt/complete") {
      ends.push((payload as { response: { stopReason: string } }).response.stopReason);
    }
    // `told` has 40 entries, so reading stops at the 41st end. A turn that announced two ends
    // would shift the ones after it and break the comparison.
    if (ends.length > told.length) break;
  }
  expect(ends).toEqual([...told, "end_turn"]);
});

test("a second prompt is refused and leaves the running turn alone", async () => {
  const id = await create();
  const { workspace } = (await client.getConversation(id)).extra;
  // The agent stops between its two words until there is a file "go" in its folder, so the turn is
  // sure to be running when the second prompt comes.
  const first = send(id, "say One\nuntil go\nsay two");
  await vi.waitUntil(() => lastAnswer(id));
  expect(await send(id, "say Three")).toEqual({
    message: "The agent is still working on the previous message.",
  });
  writeFileSync(join(workspace, "go"), "");
  expect(await first).toEqual({ stopReason: "end_turn" });
  // "One" and "two" make up a single answer, and nothing of the refused "Three" has got into it.
  expect(await lastAnswer(id)).toMatchObject({ content: "Onetwo" });
});

test("what an agent says after its turn belongs to it and doesn't open it again", async () => {
  const id = await create();
  await send(id, "say Done,\nlate 100ms dusted");
  // `send` returns when the turn is over, which may be before the late word comes 100 ms after it.
  // The wait goes on until the stored answer ends with that word.
  const answer = await vi.waitUntil(async () => {
    const message = await lastAnswer(id);
    return message?.type === "assistant" && message.content.endsWith("dusted") ? message : undefined;
  });
  expect(answer).toMatchObject({ content: "Done,dusted", status: "completed", isFinal: true });
  expect((await client.getConversation(id)).status).toBe("idle");
});

test("options hold from before the first prompt on, also for the next process", async () => {
  const id = await create("slow-options");
  // Set before any prompt, on an agent whose options take a second to appear.
  const { configOptions } = await client.setConfigOption(id, "effort", "high");
  const chosen = (option: string) => configOptions.find((one) => one.id === option)?.currentValue;
  // Nobody chose a mode, so the agent has to ask before it acts.
  expect([chosen("effort"), chosen("mode")]).toEqual(["high", "default"]);
  await client.setConfigOption(id, "mode", "plan");
  // The agent leaves the mode by itself: neither of the two is forced upon the next process.
  await send(id, "set mode bypassPermissions\nexit 1");
  // The process before this one ended with "exit 1", so a new one answers and shows which options
  // it was given.
  await send(id, "show options");
  const answer = await lastAnswer(id);
  // Without an answer the text is empty, which `JSON.parse` rejects, so the test fails here too.
  // "high" was chosen by the user and is kept; "plan" was chosen as well, but the agent gave it
  // up, so the mode is back at "default".
  expect(JSON.parse(answer?.type === "assistant" ? answer.content : "")).toEqual({
    mode: "default",
    model: "stand-in/large",
    effort: "high",
  });
});

test("an agent is told once what it can't know: the user's time, and what it has forgotten", async () => {
  const { id } = await client.createConversation({
    backend: "forgetful",
    cwd: "",
    mcpServers: [],
    extra: { cronTz: "Asia/Kolkata" },
  });
  // Has the agent repeat the prompt as it received it, including what the service put in front of
  // the user's words.
  const heard = async () => {
    await send(id, "show prompt");
    const answer = await lastAnswer(id);
    return answer?.type === "assistant" ? answer.content : "";
  };
  const now = new Date().toLocaleDateString("en", { dateStyle: "full", timeZone: "Asia/Kolkata" });
  // The dots around the "M" stand for any character, so AM and PM both fit, and so does whichever
  // kind of space the formatter puts before them.
  expect(await heard()).toMatch(
    new RegExp(`It is ${now} at \\d+:\\d+ .M. The user's time zone is Asia/Kolkata.`),
  );
  expect(await heard()).not.toContain("Kolkata");
  await send(id, "say The code is 4711");
  // Ends the process. The next one starts with its memory lost, so what was said has to come with
  // the prompt, and that only once.
  await send(id, "exit 0");
  expect(await heard()).toContain("You: The code is 4711");
  expect(await heard()).not.toContain("4711");
});

test("sub-agents are listed with what became of them", async () => {
  const id = await create();
  // Opened before the prompt, to catch the sub-agent while it is still running.
  const stream = readFrames(await fetch(`${service.origin}/api/conversations/${id}/events`));
  await send(id, "subagent explorer I have looked\nsay Done");
  const told: unknown[] = [];
  for await (const { name, payload } of stream) {
    if (name === "subagents/update") told.push((payload as { items: unknown[] }).items);
    if (name === "session/prompt/complete") break;
  }
  const item = { id: expect.any(String), toolCallId: expect.any(String), type: "explorer" };
  // Each update carries the whole list, not just what changed, so the same item appears twice with
  // its new status. The conversation itself must then show the last of these lists.
  expect(told).toEqual([[{ ...item, status: "running" }], [{ ...item, status: "completed" }]]);
  expect((await client.getConversation(id)).subAgentFleet).toEqual(told.at(-1));
});

test("an agent may name its conversation until the user does", async () => {
  const id = await create();
  // The line break and the spaces around it come out as one space, and the second "title", which
  // is empty, leaves the name as it is.
  await send(id, "title By \\n the agent\ntitle");
  expect((await client.getConversation(id)).name).toBe("By the agent");
  await client.renameConversation(id, "By the user");
  // The agent tries once more, but the name now comes from the user and stays.
  await send(id, "title Again");
  expect((await client.getConversation(id)).name).toBe("By the user");
});

test("of the agents that are done the latest stay ready, and the one whose conversation is on screen", async () => {
  const agentOf = async (id: string) => {
    await send(id, "show pid");
    const answer = await lastAnswer(id);
    return Number(answer?.type === "assistant" && answer.content);
  };
  const shown = await create();
  // An open stream is what puts a conversation on screen here. It has to stay open until the
  // counting is done, and is cancelled at the end.
  const window = await fetch(`${service.origin}/api/conversations/${shown}/events`);
  const onScreen = await agentOf(shown);
  const others: number[] = [];
  // One after the other, so that the order in the list is the order in which the agents finished.
  while (others.length < 6) others.push(await agentOf(await create()));
  await vi.waitUntil(() => !isAlive(others[0]) && !isAlive(others[1]));
  // Of six others the first two have gone and the last four are left. With the one on screen that
  // makes five, though that one was done before all the others.
  expect([onScreen, ...others.slice(-4)].filter(isAlive)).toHaveLength(5);
  await window.body?.cancel();
});

function isAlive(pid = 0): boolean {
  try {
    // Signal 0 reaches nobody: it only asks whether the process exists, and `kill` throws if it
    // doesn't.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

test("a prompt whose folder has gone names it", async () => {
  const id = await create();
  const { workspace } = (await client.getConversation(id)).extra;
  // The session is asked for while the folder still exists, so the folder goes missing between
  // that and the prompt.
  await client.getSessionInfo(id);
  rmSync(workspace, { recursive: true });
  expect(await send(id, "say Lost")).toMatchObject({
    message: `The folder ${workspace} no longer exists.`,
  });
});
