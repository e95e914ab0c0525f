/*
 * Plays whole turns of a conversation between the client code and a scripted service, then looks
 * at what the message store and the runtime store hold. For each test a new service sends prompts
 * to `onTurn`, transcript requests to `transcript`, the event stream to `channel` and everything
 * else to `onCall`; a test steers by assigning these. Events reach the stores by the response to a
 * prompt, by the event stream, or directly through the dispatcher and `applyGlobalEvent`. The
 * stores outlive a test, so they are reset after each one.
 */
import "./page-globals.ts";
import { QueryClient, QueryObserver } from "@tanstack/react-query";
import i18next from "i18next";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { attachConversationEvents } from "#agent/events/conversation-events.ts";
import { type AcpEventDispatcher, createAcpEventDispatcher } from "#agent/events/event-dispatcher.ts";
import { applyGlobalEvent } from "#agent/events/global-events.ts";
import { loadPendingRequest, restorePendingRequest } from "#agent/events/pending-request.ts";
import { answerPermission } from "#agent/queries/answer-request.ts";
import { cancelRunningTurn } from "#agent/queries/cancel-turn.ts";
import { sendConversationMessage } from "#agent/queries/send-message.ts";
import { isAtRest, serviceStatus } from "#agent/queries/service-status.ts";
import { useMessageStore } from "#agent/stores/message-store.ts";
import { useAcpRuntimeStore } from "#agent/stores/runtime-store.ts";
import { tables } from "#app/translations/tables.ts";
import type { ConversationStatus } from "#service-api/conversations.ts";
import type { ConversationMessage } from "#service-api/messages.ts";
import { type AcpApiClient, createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { acpQueryKeys } from "#service-client/queries/query-keys.ts";
import { type Exchange, startScriptedService } from "./scripted-service.ts";

// Some tests compare translated text, so the tables have to be loaded before the first of them
// runs.
await i18next.init({ lng: "cn", resources: tables });

const ID = "c";
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const says = (text: string) => ({
  sessionId: ID,
  update: { sessionUpdate: "agent_message_chunk", content: { type: "text", text } },
});
const completed = (stopReason = "end_turn") => ({ sessionId: ID, response: { stopReason } });
/**
 * Time 1 lies long before any prompt sent during a test, so these messages sort ahead of it.
 */
const stored = (content: string): ConversationMessage => ({
  id: `stored-${content}`,
  type: "assistant",
  content,
  status: "completed",
  turnId: "T",
  createdAt: 1,
  updatedAt: 1,
});
const prompt = [{ type: "text", text: "Go" }];

let client: AcpApiClient;
let queryClient: QueryClient;
let dispatcher: AcpEventDispatcher;
let onTurn: (turn: Exchange) => void;
let onCall: (call: Exchange) => void;
/** The conversation's own event stream, when a test follows it. */
let channel: Exchange | undefined;
/**
 * Read anew at each request: assigning another array changes what the next fetch brings, and
 * `fetches` tells how many there were.
 */
let transcript: ConversationMessage[];
let fetches: number;
let subscription: AbortController;
let stop: () => Promise<void>;

beforeEach(async () => {
  channel = undefined;
  transcript = [];
  fetches = 0;
  onCall = (call) => call.answer(undefined);
  const service = await startScriptedService((exchange) => {
    // Cuts the conversation's prefix off, so `POST /api/conversations/c/messages` becomes `POST
    // /messages`. Other paths stay whole and fall through to `onCall`.
    const route = `${exchange.method} ${exchange.path.replace(`/api/conversations/${ID}`, "")}`;
    if (route === "POST /messages") {
      // The stream is opened before the script gets it, so `onTurn` can write frames at once.
      exchange.open();
      onTurn(exchange);
    } else if (route === "GET /messages") {
      fetches++;
      exchange.answer(transcript);
    } else if (route === "GET /events") {
      exchange.open();
      channel = exchange;
    } else {
      onCall(exchange);
    }
  });
  stop = service.stop;
  client = createAcpApiClient({ baseUrl: service.origin });
  queryClient = new QueryClient();
  dispatcher = createAcpEventDispatcher({ queryClient });
  subscription = new AbortController();
});

afterEach(async () => {
  // The subscription ends first, so that it isn't still listening when the stores are reset and
  // the service stops.
  subscription.abort();
  useMessageStore.setState(useMessageStore.getInitialState());
  useAcpRuntimeStore.getState().forgetConversation(ID);
  await stop();
});

async function follow(): Promise<Exchange> {
  attachConversationEvents(ID, { api: client, dispatcher, signal: subscription.signal });
  // `expect.fail()` throws as long as there is no channel, which makes `waitFor` try again. Frames
  // can be written only once the service has received the request for the stream.
  return vi.waitFor(() => channel ?? expect.fail());
}

const send = (input: Partial<Parameters<typeof sendConversationMessage>[2]> = {}, transport = client) =>
  sendConversationMessage({ transport, dispatcher, queryClient }, ID, { prompt, ...input });
const messages = () => useMessageStore.getState().getMessages(ID);
const runtime = () => useAcpRuntimeStore.getState().getRuntime(ID);
/**
 * Tells the status as a global event, apart from the conversation's own stream. This is how a test
 * makes a turn known that this window doesn't stream.
 */
const report = (status: ConversationStatus) =>
  applyGlobalEvent(queryClient, {
    name: "conversation_status_changed",
    payload: { conversationId: ID, status },
  });

test("a turn that this window streams is folded once, however late its events come on the other stream", async () => {
  const events = await follow();
  onTurn = (turn) => {
    // Every piece goes out on both streams. If both copies were folded, the answer would contain
    // "One " twice.
    for (const text of ["One ", "two ", "three"]) {
      turn.frame("session/update", says(text));
      events.frame("session/update", says(text), text.trim());
    }
    turn.frame("session/prompt/complete", completed());
    // These copies arrive 50 and 100 ms after the turn has completed, when its own stream can no
    // longer be used to recognise them as repeats.
    setTimeout(() => events.frame("session/update", says("three"), "late"), 50);
    setTimeout(() => events.frame("session/prompt/complete", completed(), "end"), 100);
  };
  await expect(send()).resolves.toMatchObject({ stopReason: "end_turn" });
  const finished = messages();
  expect(finished).toMatchObject([
    { type: "user", content: "Go", status: "sent" },
    { type: "assistant", content: "One two three", status: "completed", isFinal: true },
  ]);
  // Waits longer than the one second between transcript fetches, so that a fetch set off by the
  // late events would show in `fetches`.
  await pause(1_300);
  // `toBe` compares the array itself: even rebuilding it with equal messages would fail.
  expect(messages()).toBe(finished);
  expect(runtime()).toMatchObject({ status: "idle", isProcessing: false });
  expect(fetches).toBe(0);
});

test("a turn that runs elsewhere shows as running at once and comes from the service, once a second", async () => {
  const events = await follow();
  // This message is known to the window alone. It has to survive each transcript that is fetched,
  // and to stand after it.
  useMessageStore
    .getState()
    .addOptimisticUserMessage(ID, { id: "mine", content: "Still uploading", createdAt: 1 });
  transcript = [stored("so far")];
  report("running");
  // Ten events in a row may cause one fetch only, which the count below confirms.
  for (let n = 0; n < 10; n++) events.frame("session/update", says(`${n}`), `u${n}`);
  await vi.waitFor(() => expect(runtime()).toMatchObject({ status: "running" }));
  // The status is shown before the transcript has arrived; until then the local message stands
  // alone.
  expect(messages()).toHaveLength(1);
  await vi.waitFor(() => expect(messages()).toMatchObject([{ content: "so far" }, { id: "mine" }]));
  expect(fetches).toBe(1);

  transcript = [stored("so far"), stored("the end")];
  events.frame("session/prompt/complete", completed(), "end");
  // The limit of 500 ms is shorter than the usual second, so the end of a turn has to bring the
  // transcript without waiting for the next round. Three messages are the two stored ones and
  // "mine".
  await vi.waitFor(() => expect(messages()).toHaveLength(3), 500);
  report("idle");
  // Text that comes after the idle report still leads to a fetch, the third, but must not make the
  // conversation look as if it were running again.
  events.frame("session/update", says("from the background"), "late");
  await vi.waitFor(() => expect(fetches).toBe(3));
  expect(runtime()).toMatchObject({ status: "idle" });
});

test("a prompt that the service has never heard stays in its place until it has", async () => {
  const events = await follow();
  // Any sign of life on the event stream will do here; it makes the window fetch the transcript
  // again.
  const told = () => events.frame("queue/update", { items: [] });
  transcript = [stored("earlier")];
  // The connection breaks before a single frame, so the window can't know whether its prompt has
  // arrived.
  onTurn = (turn) => turn.cut();
  await send();
  // One second ahead of now, so this message belongs after the lost prompt. The prompt must be
  // sorted in between the stored messages, not just put at the end.
  const later = { ...stored("later"), createdAt: Date.now() + 1_000 };
  transcript = [stored("earlier"), later];
  told();
  const lost = [{ type: "user", content: "Go", status: "error" }, { stopReason: "disconnect" }];
  await vi.waitFor(() => expect(messages()).toMatchObject([stored("earlier"), ...lost, later]));

  const { createdAt } = later;
  const times = { turnId: "T", createdAt, updatedAt: createdAt };
  // The same prompt, now under the service's id. It replaces the local copy and takes the
  // disconnect notice with it; `toEqual` allows no leftovers.
  const heard: ConversationMessage = { ...times, id: "user-1", type: "user", content: "Go", status: "sent" };
  transcript = [stored("earlier"), heard];
  told();
  await vi.waitFor(() => expect(messages()).toEqual(transcript));
});

test("of two windows that send at once, the slower one keeps its prompt and shows the other's turn", async () => {
  const events = await follow();
  const times = { turnId: "T", createdAt: 1, updatedAt: 1 };
  const heard: ConversationMessage = { ...times, id: "user-1", type: "user", content: "Run", status: "sent" };
  transcript = [heard, stored("Done")];
  onTurn = async (turn) => {
    // The other window's whole turn arrives on the shared stream while this window's own request
    // is still open. The refusal follows 50 ms later.
    events.frame("session/user_message", { sessionId: ID, message: heard }, "heard");
    events.frame("session/prompt/complete", completed(), "end");
    await pause(50);
    turn.frame("error", { message: "Busy", errorCode: "agent_busy" });
  };
  const onAgentBusy = vi.fn();
  await send({ onAgentBusy });
  expect(onAgentBusy).toHaveBeenCalledOnce();
  // "Go" must not remain in the transcript, since the agent never took it. The sender learns of
  // that through `onAgentBusy`, called exactly once.
  await vi.waitFor(() => expect(messages()).toEqual(transcript));
  expect(runtime()).toMatchObject({ status: "idle", isProcessing: false });
});

/**
 * Each row holds the name, what the service does, the messages expected after the stored one, and
 * the runtime status at the end.
 */
const outcomes: [string, (turn: Exchange) => void, object[], string][] = [
  [
    "is stopped before it says anything",
    (turn) => turn.frame("session/prompt/complete", completed("cancelled")),
    [{ status: "sent" }, { id: "assistant-interrupted", stopReason: "user_cancel" }],
    "idle",
  ],
  [
    "fails while it answers",
    (turn) => {
      // Text that has already been shown is kept: "Half" becomes a completed message that carries
      // the error itself, and no separate error message is added.
      turn.frame("session/update", says("Half"));
      turn.frame("error", { message: "Agent died", stopReason: "disconnect" });
    },
    [
      { status: "error" },
      { content: "Half", status: "completed", stopReason: "disconnect", error: "Agent died" },
    ],
    "error",
  ],
  [
    "fails before it begins",
    (turn) => turn.frame("error", { message: "Sorry: ACP request timed out (300 s)" }),
    [{ status: "error" }, { type: "error", content: expect.stringMatching(/^模型连接超时/) }],
    "error",
  ],
];

test.each(outcomes)("a turn that %s says so in its own place", async (_name, script, added, status) => {
  useMessageStore.getState().setMessages(ID, [stored("earlier")]);
  onTurn = script;
  // Puts "running" into the query client. No later event corrects it, so the last check passes
  // only if the end of the turn brings this status to rest too.
  report("running");
  await send();
  expect(messages()).toMatchObject([stored("earlier"), ...added]);
  // The stop reason belongs to the new turn. Looking for the last assistant message without regard
  // to the turn would put it on "earlier".
  expect(messages()[0]).not.toHaveProperty("stopReason");
  expect(runtime().status).toBe(status);
  expect(dispatcher.hasLocalStream(ID)).toBe(false);
  expect(isAtRest(serviceStatus(queryClient, ID))).toBe(true);
});

test("options and files go before the prompt; a refused option is passed over, a refused permission mode isn't", async () => {
  const turns: unknown[] = [];
  onTurn = (turn) => {
    turns.push(turn.body);
    turn.frame("session/prompt/complete", completed());
  };
  const refused = ["effort", "mode"];
  // Records every option asked for, including refused ones, in the order of the requests.
  const set: unknown[] = [];
  onCall = (call) => {
    const { configId } = call.body as { configId: string };
    set.push(configId);
    if (refused.includes(configId)) call.answer({ error: `${configId} refused` }, 409);
    else call.answer({ configOptions: [] });
  };
  // Replaces the upload alone, so that the uploaded path is known: `c.txt` becomes `/up/c.txt`.
  // All other calls still go to the service.
  const transport = {
    ...client,
    uploadFile: async (_id: string, file: File) => ({ absPath: `/up/${file.name}` }),
  };
  const input = {
    files: ["/reef/a b.txt"],
    pendingUploads: [new File(["x"], "c.txt")],
    applyConfigs: ["effort", "model"].map((configId) => ({ configId, value: "x" })),
  };
  // Not awaited yet: the message has to be there at once, before any request is answered. The file
  // still to be uploaded has a name but an empty path.
  const sending = send(input, transport);
  const [first] = messages();
  expect(first).toMatchObject({
    status: "sending",
    attachments: [
      { path: "/reef/a b.txt", name: "a b.txt" },
      { path: "", name: "c.txt" },
    ],
  });
  await sending;
  // "model" was still set after "effort" had been refused, and the prompt went out once, with the
  // existing file before the uploaded one.
  expect(set).toEqual(["effort", "model"]);
  expect(turns).toEqual([{ content: "Go", files: ["/reef/a b.txt", "/up/c.txt"] }]);
  expect(messages()[0]).toMatchObject({ attachments: [{ name: "a b.txt" }, { path: "/up/c.txt" }] });

  // A refused mode ends the sending before the prompt's request, so `turns` doesn't grow and the
  // refusal appears as the last message.
  await send({ applyConfigs: [{ configId: "mode", value: "default" }] }, transport);
  expect(turns).toHaveLength(1);
  expect(messages().slice(-2)).toMatchObject([{ status: "error" }, { content: "mode refused" }]);
});

test("a prompt that is stopped while its files upload never reaches the agent", async () => {
  onTurn = () => expect.fail("The prompt was sent.");
  // Keeps the promise's resolver, so that the test decides when the upload ends. Until then the
  // turn stays in "starting".
  let finishUpload = (_: { absPath: string }) => {};
  const uploadFile = () => new Promise<{ absPath: string }>((resolve) => (finishUpload = resolve));
  const sending = send({ pendingUploads: [new File(["x"], "c.txt")] }, { ...client, uploadFile });
  await vi.waitFor(() => expect(runtime().status).toBe("starting"));
  await cancelRunningTurn(client, queryClient, ID);
  // The upload succeeds after the stop. The sender has to look again at this point, or it would go
  // on and post the prompt.
  finishUpload({ absPath: "/up/c.txt" });
  await expect(sending).resolves.toBeUndefined();
  expect(messages()).toMatchObject([{ status: "error" }]);
  expect(runtime().isProcessing).toBe(false);
});

test("stopping works for a turn that only the service knows, and a failed stop can be tried again", async () => {
  report("idle");
  await expect(cancelRunningTurn(client, queryClient, ID)).rejects.toThrow("No active ACP turn to cancel");
  report("running");
  onCall = (call) => call.answer({ error: "Busy" }, 503);
  await expect(cancelRunningTurn(client, queryClient, ID)).rejects.toMatchObject({ backendMessage: "Busy" });
  // A failed stop must not leave "cancelling" behind, or the next attempt would find a turn that
  // is already being stopped.
  expect(runtime().status).toBe("idle");
  onCall = (call) => {
    // This window hasn't streamed the turn, and the conversation's id is sent as the turn's id.
    expect(call.body).toEqual({ turn_id: ID });
    call.answer(undefined);
  };
  await cancelRunningTurn(client, queryClient, ID);
  expect(runtime().status).toBe("cancelling");
});

test("a permission panel comes back whole when the answer fails, and the next one follows a good answer", async () => {
  const request = (requestId: string) => ({
    sessionId: ID,
    requestId,
    toolCall: { toolCallId: "t", title: "Run", kind: "execute", rawInput: { command: "ls" } },
    options: [{ optionId: "yes", name: "Yes", kind: "allow_once" }],
  });
  const answer = () => answerPermission(client, ID, { requestId: "r1", optionId: "yes" });
  dispatcher.dispatch(ID, { name: "session/request_permission", payload: request("r1") });
  // The same request dispatched a second time must not open a second panel.
  dispatcher.dispatch(ID, { name: "session/request_permission", payload: request("r1") });
  const [panel, ...others] = messages();
  expect(others).toEqual([]);
  // The request is also kept in `localStorage`, from where it can be read back without the
  // service.
  expect(loadPendingRequest(localStorage, ID)).toMatchObject({ callId: "t", payload: { requestId: "r1" } });

  onCall = (call) => call.answer({ error: "Busy" }, 503);
  await expect(answer()).rejects.toMatchObject({ status: 503 });
  // Everything in the panel has to be as before except `createdAt`, which may be new.
  expect(messages()).toEqual([{ ...panel, createdAt: expect.any(Number) }]);

  // The answer itself gets an empty reply; the GET that follows it asks for the next open request
  // and receives "r2".
  onCall = (call) =>
    call.answer(call.method === "GET" ? { kind: "permission", ...request("r2") } : undefined);
  await answer();
  expect(messages()).toMatchObject([{ requestId: "r2", rawInput: { command: "ls" } }]);
  // The stored copy of "r1" is gone, although the panel for "r2" is open.
  expect(loadPendingRequest(localStorage, ID)).toBeUndefined();
});

test("a request that somebody answers while the window asks for it doesn't open any more", async () => {
  // The promise hands over the exchange without answering it, which holds the request open while
  // the next event arrives.
  const { promise: asked, resolve } = Promise.withResolvers<Exchange>();
  onCall = resolve;
  const restored = restorePendingRequest(client, ID);
  const call = await asked;
  // The request is resolved between the question and its reply. The reply below still describes it
  // as open, so its id has to be remembered and the reply dropped.
  dispatcher.dispatch(ID, { name: "session/request_permission_resolved", payload: { requestId: "late" } });
  call.answer({ kind: "permission", sessionId: ID, requestId: "late", options: [] });
  await restored;
  expect(useMessageStore.getState().getMessages(ID)).toEqual([]);
});

test("a conversation that begins while its list is first asked for stands in the list", async () => {
  const first = Promise.withResolvers<string[]>();
  // The first fetch waits for the test, the second is answered immediately with the new
  // conversation.
  const answers = [first.promise, Promise.resolve(["new"])];
  const queryFn = () => answers.shift();
  const list = new QueryObserver(queryClient, { queryKey: acpQueryKeys.recentConversations(5), queryFn });
  const leave = list.subscribe(() => {});
  // Arrives while the first fetch is under way. That fetch then brings an empty list, so "new" can
  // appear only if the event has led to a second one.
  applyGlobalEvent(queryClient, { name: "conversation_renamed", payload: { conversationId: "new" } });
  first.resolve([]);
  await vi.waitFor(() => expect(list.getCurrentResult().data).toEqual(["new"]));
  leave();
});
