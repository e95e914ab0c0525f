/*
 * Runs the API client against a scripted service on a real connection and checks its three kinds
 * of stream: one turn, one conversation's events, and the service's own events. A test hands
 * startClient a script, which runs for each request and writes, ends or cuts the answer through
 * its Exchange. The client reports through callbacks, and the tests wait for those with vi.waitFor
 * before taking the next step. Whatever has to be shut down goes into a shared list that is
 * emptied after each test.
 */
import "./page-globals.ts";
import { afterEach, expect, test, vi } from "vitest";
import type { AcpEvent } from "#service-api/events.ts";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { type Exchange, startScriptedService } from "./scripted-service.ts";

const closing: (() => unknown)[] = [];
// Real timers come back first, so that closing doesn't hang on a faked clock. splice(0) empties
// the list for the next test, and reverse closes the newest first: a subscription is aborted
// before the service that it reads from stops, and so doesn't try to reconnect.
afterEach(async () => {
  vi.useRealTimers();
  for (const close of closing.splice(0).reverse()) await close();
});

async function startClient(script: (exchange: Exchange) => void) {
  const service = await startScriptedService(script);
  closing.push(service.stop);
  return createAcpApiClient({ baseUrl: service.origin });
}

/** Lets a minute of silence pass in the page, while the connection goes on in real time. */
function letSilencePass() {
  // setTimeout stays real, so network traffic and the short waits in the tests still go on. Only
  // the interval and the clock that silence can be measured by stand still until they are
  // advanced.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "performance"] });
  return () => vi.advanceTimersByTime(65_000);
}

/**
 * The fields in more come last and win over the defaults: passing a sessionUpdate turns the
 * message chunk into another kind of update.
 */
const says = (text: string, more = {}) => ({
  sessionId: "c",
  update: { sessionUpdate: "agent_message_chunk", content: { type: "text", text }, ...more },
});
/**
 * An event without text shows up under its name, so one list can check texts and other events in
 * their order.
 */
const textsOf = (events: AcpEvent[]) =>
  events.map(({ name, payload }) => {
    const { update } = payload as { update?: { content?: { text?: string } } };
    return update?.content?.text ?? name;
  });

test("a turn's pieces of text arrive joined and in order, and its end last", async () => {
  const events: AcpEvent[] = [];
  const client = await startClient((exchange) => {
    exchange.open();
    // A frame without an event name. It must leave no trace in the events expected below.
    exchange.write("data: {}");
    exchange.frame("session/update", says("Hel", { _meta: { first: true } }));
    exchange.frame("session/update", says("lo"));
    exchange.frame("session/update", says("hmm", { sessionUpdate: "agent_thought_chunk" }));
    exchange.frame("session/update", says(" you"));
    exchange.frame("session/prompt/complete", { sessionId: "c", response: { stopReason: "end_turn" } });
    // Comes after the turn's end, so it must not reach onEvent.
    exchange.frame("session/update", says("never"));
  });
  const prompt = [{ type: "text", text: "Hi" }, { type: "image" }, { type: "text", text: "there" }];
  const response = await client.streamMessage("c", { prompt }, { onEvent: (event) => events.push(event) });
  expect(response).toEqual({ stopReason: "end_turn", sessionId: "c" });
  // "Hel" and "lo" are neighbours of one kind and become "Hello". The thought between them and "
  // you" keeps that last piece apart, although it is a message chunk again.
  expect(textsOf(events)).toEqual(["Hello", "hmm", " you", "session/prompt/complete"]);
  // The joined event keeps the _meta of its first piece.
  expect(events[0]?.payload).toMatchObject({ update: { _meta: { first: true } } });
});

/**
 * Each row holds the name, the script, the fields that the error must carry, and the texts that
 * must have arrived before it. "Half" is still delivered in the first two, even though no end of
 * the turn follows it.
 */
const failures: [string, (exchange: Exchange) => void, object, string[]][] = [
  [
    "the service reports a failure",
    (exchange) => {
      exchange.open();
      exchange.frame("session/update", says("Half"));
      exchange.frame("error", { message: "No key", stopReason: "error", errorKind: "model_auth_failed" });
    },
    { message: "No key", stopReason: "error", errorKind: "model_auth_failed" },
    ["Half"],
  ],
  [
    "the answer ends early",
    (exchange) => {
      exchange.open();
      exchange.frame("session/update", says("Half"));
      exchange.end();
    },
    { message: "Stream closed before the turn completed" },
    ["Half"],
  ],
  [
    "something else answers",
    (exchange) => exchange.answer({ error: "No" }, 500),
    { message: "Expected content-type to be text/event-stream, Actual: application/json" },
    [],
  ],
];

test.each(failures)("a turn fails, and is not sent again, when %s", async (_name, script, failure, texts) => {
  let requests = 0;
  const events: AcpEvent[] = [];
  const client = await startClient((exchange) => {
    requests++;
    script(exchange);
  });
  const turn = client.streamMessage("c", { prompt: [] }, { onEvent: (event) => events.push(event) });
  await expect(turn).rejects.toMatchObject(failure);
  expect(textsOf(events)).toEqual(texts);
  // A second request would hand the prompt to the agent twice, so a failed turn must not be
  // retried.
  expect(requests).toBe(1);
});

test("a silent turn fails, a slow one with signs of life doesn't", async () => {
  const passMinute = letSilencePass();
  let service: Exchange | undefined;
  const client = await startClient((exchange) => {
    service = exchange;
    exchange.open();
    exchange.frame("session/update", says("Start"));
  });
  const onEvent = vi.fn();
  const turn = client.streamMessage("c", { prompt: [] }, { onEvent });
  // Keeps a rejection that comes before the expectation below is attached from counting as
  // unhandled. turn itself still rejects.
  turn.catch(() => {});
  await vi.waitFor(() => expect(onEvent).toHaveBeenCalled());
  // Four steps of 30 seconds make 120 seconds, far more than the 65 that end the turn below. It
  // survives because an empty frame arrives after each step.
  for (let n = 0; n < 4; n++) {
    vi.advanceTimersByTime(30_000);
    service?.write("data: {}");
    // A real pause, in which the frame can reach the client before the clock jumps again.
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  passMinute();
  await expect(turn).rejects.toThrow("Stream inactive: no frames received from server");
});

test("a conversation's events go on behind the last one after a cut and after a silence", async () => {
  const passMinute = letSilencePass();
  const opened: Exchange[] = [];
  const client = await startClient((exchange) => {
    opened.push(exchange);
    // The exchange is already counted here, so it is the fourth connection that gets the 404.
    if (opened.length === 4) exchange.answer({ error: "Gone" }, 404);
    else exchange.open();
  });
  const texts: string[] = [];
  const statuses: string[] = [];
  const subscription = new AbortController();
  closing.push(() => subscription.abort());
  client.subscribeConversationEvents("c", {
    onEvent: (event) => texts.push(...textsOf([event])),
    onStatus: (status) => statuses.push(status),
    signal: subscription.signal,
  });
  // expect.fail throws while the connection isn't there yet, which makes waitFor try again.
  const reader = (number: number) => vi.waitFor(() => opened[number] ?? expect.fail());

  const first = await reader(0);
  first.frame("session/update", says("one"), "a.1");
  // The data can't be parsed and yields no event, but its id still counts: the next connection
  // must ask for what follows a.2, not a.1.
  first.write("id: a.2", "data: not JSON");
  await vi.waitFor(() => expect(texts).toEqual(["one"]));
  first.cut();

  const second = await reader(1);
  expect(second.headers["last-event-id"]).toBe("a.2");
  second.frame("session/update", says("two"), "a.3");
  await vi.waitFor(() => expect(texts).toEqual(["one", "two"]));
  // The second connection stays open but silent, so the client itself has to give it up and open
  // the third.
  passMinute();

  const third = await reader(2);
  expect(third.query.get("after")).toBe("a.3");
  await vi.waitFor(() => expect(statuses).toHaveLength(5));
  // One "reconnecting" for the cut and one for the silence, each followed by a new "connected".
  expect(statuses).toEqual(["connected", "reconnecting", "connected", "reconnecting", "connected"]);
  third.cut();

  await reader(3);
  // Waits in real time for a fifth connection that must not come: a 404 ends the subscription. The
  // third cut and the 404 together add just one status to the five.
  await new Promise((resolve) => setTimeout(resolve, 2_500));
  expect(opened).toHaveLength(4);
  expect(statuses).toHaveLength(6);
});

test("the service's own events: each opening is told, what can't be read is left out", async () => {
  const opened: Exchange[] = [];
  const client = await startClient((exchange) => {
    opened.push(exchange);
    exchange.open();
    exchange.write(": still here");
    exchange.write("data: {}");
    exchange.write("event: broken", "data: {");
    // An event without data still counts and gets an empty payload, unlike the nameless frame and
    // the broken JSON before it.
    exchange.write("event: conversation_renamed");
    exchange.write("event: conversation_status_changed", `data: {"status":"idle"}`);
  });
  const onEvent = vi.fn();
  const onOpen = vi.fn();
  const stop = client.subscribeGlobalEvents(onEvent, onOpen);
  // Checked before the cut, since the second connection runs the same script and sends both events
  // again.
  await vi.waitFor(() => expect(onEvent).toHaveBeenCalledTimes(2));
  expect(onEvent.mock.calls).toEqual([
    [{ name: "conversation_renamed", payload: {} }],
    [{ name: "conversation_status_changed", payload: { status: "idle" } }],
  ]);
  opened[0]?.cut();
  await vi.waitFor(() => expect(onOpen).toHaveBeenCalledTimes(2));
  stop();
  // Resolves once the service sees the connection end, which shows that stop closes it.
  await opened[1]?.closed;
});

test("each stream has a host name of its own, and the names of ended ones are used again", async () => {
  const hosts: string[] = [];
  const open: Exchange[] = [];
  const client = await startClient((exchange) => {
    // Drops the port, so "s8.localhost:4000" becomes "s8.localhost".
    hosts.push(exchange.headers.host?.replace(/:.*/, "") ?? "");
    exchange.open();
    open.push(exchange);
  });
  // Browsers commonly allow six HTTP/1.1 connections to a host, so eight streams under one name
  // would block each other.
  const turns = Array.from({ length: 8 }, (_, n) =>
    client.streamMessage(`c${n}`, { prompt: [] }, { onEvent() {} }),
  );
  await vi.waitFor(() => expect(hosts).toHaveLength(8));
  // The requests may arrive in any order, so the names are compared as a set.
  expect(new Set(hosts).size).toBe(8);
  expect(hosts).toContain("s8.localhost");
  for (const exchange of open) exchange.frame("session/prompt/complete", { response: {} });
  // A name is free only once its turn has ended. The ninth stream then gets s1 again, not s9.
  await Promise.all(turns);
  const stop = client.subscribeGlobalEvents(() => {});
  await vi.waitFor(() => expect(hosts).toHaveLength(9));
  expect(hosts[8]).toBe("s1.localhost");
  stop();
});
