import "../agent/page-globals.ts";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { readEvents, readFrames } from "../fixtures/events.ts";
import { standInAgent, startService, type TestService } from "../fixtures/service.ts";

let service: TestService;
let client: ReturnType<typeof createAcpApiClient>;
beforeAll(async () => {
  service = await startService({
    agents: [standInAgent(), { ...standInAgent("--no-steering"), id: "deaf" }],
  });
  client = createAcpApiClient({ baseUrl: service.origin });
});
afterAll(() => service.stop());

const create = async (backend = "stand-in") =>
  (await client.createConversation({ backend, cwd: "", mcpServers: [], name: "Test" })).id;
/**
 * The promise settles when the turn has ended, not when the text has been taken, so callers that
 * want to act during the turn must not await it at once.
 */
const send = (id: string, text: string) =>
  client.streamMessage(id, { prompt: [{ type: "text", text }] }, { onEvent() {} });
const queue = async (id: string) => (await client.getConversation(id)).pendingQueue;
const said = async (id: string) =>
  (await client.getMessages(id)).map((message) => ("content" in message ? message.content : message.type));

/** A turn that goes on until it is cancelled or let go. */
async function busy(id: string, text = "say Busy\nuntil go") {
  const { extra } = await client.getConversation(id);
  const ended = send(id, text);
  // The two messages are the user's text and the reply "Busy", so this works in a fresh
  // conversation only. Once both are there, the agent is known to be in the middle of its turn.
  await expect.poll(() => said(id)).toHaveLength(2);
  return { ended, letGo: () => writeFileSync(join(extra.workspace, "go"), "") };
}

test("what is written ahead is said in its order, one turn after the other, and every window sees it wait", async () => {
  const id = await create();
  // Both streams are opened before the first message, so that no early update is missed.
  const frames = readFrames(await fetch(`${service.origin}/api/conversations/${id}/events`));
  const statuses = await fetch(`${service.origin}/api/events`);
  const { ended, letGo } = await busy(id);
  for (const text of ["say One", "say Wrong", "say Two"]) await client.enqueuePendingMessage(id, { text });
  const [, wrong] = await queue(id);
  await client.deletePendingMessage(id, wrong?.id ?? "");
  letGo();
  // This is the end of the first turn alone. The queued messages follow in turns of their own,
  // hence the polling below.
  await ended;
  await expect
    .poll(() => said(id))
    .toEqual(["say Busy\nuntil go", "Busy", "say One", "One", "say Two", "Two"]);
  await expect(client.deletePendingMessage(id, wrong?.id ?? "")).rejects.toMatchObject({
    backendMessage: "This message is no longer waiting.",
  });

  const lengths: number[] = [];
  for await (const { name, payload } of frames) {
    if (name === "queue/update") lengths.push((payload as { items: unknown[] }).items.length);
    // The stream stays open, so the loop has to leave by itself. Three additions give 1, 2 and 3,
    // the deletion gives 2, and taking up the two that are left gives 1 and 0.
    if (lengths.length === 6) break;
  }
  expect(lengths).toEqual([1, 2, 3, 2, 1, 0]);
  const heard: string[] = [];
  for await (const { event, data } of readEvents(statuses)) {
    if (event !== "conversation_status_changed" || JSON.parse(data).conversationId !== id) continue;
    heard.push(JSON.parse(data).status);
    if (heard.at(-1) === "idle") break;
  }
  // A desktop notice for each of them would be two too many.
  expect(heard).toEqual(["running", "idle"]);
});

test("after a cancel or a crash the queue waits for the user, and then goes on", async () => {
  const first = await startService();
  const api = createAcpApiClient({ baseUrl: first.origin });
  const { id } = await api.createConversation({ cwd: "", mcpServers: [], name: "" });
  const prompt = (text: string, on = api) =>
    on.streamMessage(id, { prompt: [{ type: "text", text }] }, { onEvent() {} });
  const cancelled = prompt("silence");
  await expect.poll(async () => (await api.getConversation(id)).status).toBe("running");
  await api.enqueuePendingMessage(id, { text: "say Later", files: ["/tmp/notes.txt"] });
  await api.cancelTurn(id, id);
  expect(await cancelled).toMatchObject({ stopReason: "cancelled" });
  // Gives a queue that went on in spite of the cancel the time to show it.
  await pause(200);
  // A kill leaves no chance to save, so the queue found by the second service must have been on
  // disk already.
  await first.stop("SIGKILL");

  const second = await startService({ home: first.home });
  const later = createAcpApiClient({ baseUrl: second.origin });
  expect((await later.getConversation(id)).pendingQueue).toMatchObject([
    { text: "say Later", files: ["/tmp/notes.txt"] },
  ]);
  // The client is passed along because the default one belongs to the service that was killed. The
  // new message is said first, and its end sets the waiting one going, so the last two messages
  // are "say Later" and its answer.
  await prompt("say Now", later);
  await expect
    .poll(async () => (await later.getMessages(id)).slice(-2))
    .toMatchObject([
      { content: "say Later", attachments: [{ name: "notes.txt" }] },
      { content: "Later", isFinal: true },
    ]);
  expect((await later.getConversation(id)).pendingQueue).toEqual([]);
  await second.stop();
});

test("a waiting message can be said in the middle of the turn", async () => {
  const id = await create();
  // "Done" is said only after the file appears, so the steered text falls between "Busy" and
  // "Done". What the agent says after it is gathered in one message, "HeardDone".
  const { ended, letGo } = await busy(id, "say Busy\nuntil go\nsay Done");
  await client.enqueuePendingMessage(id, { text: "say Heard" });
  const [item] = await queue(id);
  const { message } = await client.steerPendingMessage(id, item?.id ?? "");
  expect(message).toMatchObject({ type: "user", content: "say Heard", status: "sent" });
  expect(await queue(id)).toEqual([]);
  letGo();
  expect(await ended).toMatchObject({ stopReason: "end_turn" });
  const messages = await client.getMessages(id);
  expect(messages.map((one) => "content" in one && one.content)).toEqual([
    "say Busy\nuntil go\nsay Done",
    "Busy",
    "say Heard",
    "HeardDone",
  ]);
  // One turn id for all four: the steered message joins the running turn instead of opening
  // another.
  expect(new Set(messages.map((one) => "turnId" in one && one.turnId)).size).toBe(1);
});

test("an agent that hears nothing while it works leaves the message in the queue; an idle one is started by it", async () => {
  const id = await create("deaf");
  const { ended } = await busy(id);
  await client.enqueuePendingMessage(id, { text: "say Heard" });
  const [item] = await queue(id);
  await expect(client.steerPendingMessage(id, item?.id ?? "")).rejects.toMatchObject({
    status: 409,
    backendMessage: "Stand-in can't be spoken to while it works. The message stays in the queue.",
  });
  // It is the same item, id included, so the refused attempt has neither removed it nor queued it
  // anew.
  expect(await queue(id)).toEqual([item]);
  // While it is being stopped, it waits for the end.
  await client.cancelTurn(id, id);
  // Steering waits here until the cancelled turn is over and then starts a turn with the message,
  // which is how even the deaf agent gets to hear it.
  const { message } = await client.steerPendingMessage(id, item?.id ?? "");
  await ended;
  expect(message).toMatchObject({ content: "say Heard" });
  await expect.poll(async () => (await said(id)).slice(2)).toEqual(["say Heard", "Heard"]);
});
