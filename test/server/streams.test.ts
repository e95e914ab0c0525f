/*
 * Puts the event streams of a running service to the test, from raw frames read with `fetch` up to
 * a window's message store that has to match the stored transcript. The tests share one service,
 * but each makes its own conversation, so their frames don't mix; the restart test starts services
 * of its own because it kills one. A turn is mostly sent without waiting for it while a reader
 * follows, drops out or is cut off, and the two accounts are compared afterwards. The import comes
 * first since modules run in order, and its side effects must precede those of the modules below.
 */
import "../agent/page-globals.ts";
import { createServer, get } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as pause } from "node:timers/promises";
import { QueryClient } from "@tanstack/react-query";
import { afterAll, beforeAll, expect, test } from "vitest";
import { attachConversationEvents } from "#agent/events/conversation-events.ts";
import { createAcpEventDispatcher } from "#agent/events/event-dispatcher.ts";
import { useMessageStore } from "#agent/stores/message-store.ts";
import { type AcpEvent, HEARTBEAT_MS } from "#service-api/events.ts";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { readFrames } from "../fixtures/events.ts";
import { standInAgent, startService, type TestService } from "../fixtures/service.ts";

let service: TestService;
beforeAll(async () => {
  service = await startService({
    agents: [standInAgent(), { ...standInAgent("--slow-options", "1s"), id: "slow-options" }],
  });
});
afterAll(() => service.stop());

/**
 * Takes anything with an origin, so a second service or the cutter can stand in for the shared
 * service.
 */
const clientOf = ({ origin }: { origin: string }) => createAcpApiClient({ baseUrl: origin });
const create = async (on = service, backend = "stand-in") =>
  (await clientOf(on).createConversation({ backend, cwd: "", mcpServers: [], name: "Test" })).id;
/**
 * Settles when the turn is over, while `events` fills as they come in. The default for `on` is
 * read at each call, by which time `beforeAll` has set `service`.
 */
const send = (id: string, text: string, events: AcpEvent[] = [], on = service) =>
  clientOf(on).streamMessage(
    id,
    { prompt: [{ type: "text", text }] },
    { onEvent: (event) => events.push(event) },
  );
/**
 * An empty `after` makes the whole `&&` expression empty, so the address then has no query at all.
 * The promise settles with the headers; the body is left for the caller to read.
 */
const follow = (id: string, after = "") =>
  fetch(`${service.origin}/api/conversations/${id}/events${after && `?after=${after}`}`);

const textOf = (events: AcpEvent[]) =>
  events
    .map(
      ({ payload }) => (payload as { update?: { content?: { text?: string } } }).update?.content?.text ?? "",
    )
    .join("");

test("a new conversation's stream stays silent until its first prompt", async () => {
  const id = await create(service, "slow-options");
  const frames = readFrames(await follow(id));
  // Left pending on purpose: the same read is raced against the clock and awaited after the
  // prompt, so a frame that came too early would be caught by the race and not lost.
  const first = frames.next();
  // The agent reports its commands at once, and its options change.
  await clientOf(service).setConfigOption(id, "effort", "high");
  expect(await Promise.race([first, pause(300, "silence")])).toBe("silence");
  await send(id, "say Hello");
  expect((await first).value).toMatchObject({ name: "session/user_message" });
  await frames.return(undefined);
});

test("a reader that is cut off after every single frame misses nothing and hears nothing twice", async () => {
  const id = await create();
  const whole: AcpEvent[] = [];
  await send(id, "say Warm");
  // The position is taken after the warm-up turn, so that what is read from here on belongs to the
  // second turn alone.
  let after = await latestId(id);
  // Not awaited, so that the reader below reconnects while the turn is still being told.
  const answered = send(id, "stream a b c d e f g h i j\nrun echo x\nplan One\nusage 1 2\nsay end", whole);
  const seen: AcpEvent[] = [];
  while (seen.at(-1)?.name !== "session/prompt/complete") {
    // Each round opens a new stream behind the last frame seen, takes one frame and leaves. A
    // frame skipped between two connections would be missing from the text, and one sent twice
    // would double it.
    for await (const { id: frameId, ...frame } of readFrames(await follow(id, after))) {
      seen.push(frame);
      after = frameId ?? "";
      break;
    }
  }
  await answered;
  // Joined text is compared, not lists of events, so it makes no difference into how many pieces
  // either reader got it.
  expect(textOf(seen)).toBe(textOf(whole));
  expect(seen.map(({ name }) => name).filter((name) => name !== "session/update")).toEqual([
    "session/user_message",
    "session/prompt/complete",
  ]);
});

/** Where a reader stands that has just been told everything. */
async function latestId(id: string): Promise<string> {
  // Reads from the start of what a newcomer is told up to the end of the last turn, whose frame id
  // is the position to go on from. Returning inside the loop also closes the generator.
  for await (const frame of readFrames(await follow(id))) {
    if (frame.name === "session/prompt/complete") return frame.id ?? "";
  }
  throw new Error("The stream has ended.");
}

test("whoever comes without a usable id is told to start anew, and again if that is cut off", async () => {
  const id = await create();
  await send(id, "say Hello\nusage 1 2");
  // No id, one with a dot and a number, and a plain word must all lead to the same three frames.
  // `toMatchObject` also compares the length of an array, so a fourth frame would fail.
  for (const after of ["", "0123456789ab.5", "nonsense"]) {
    const told: (AcpEvent & { id?: string })[] = [];
    for await (const frame of readFrames(await follow(id, after))) {
      told.push(frame);
      if (frame.name === "session/prompt/complete") break;
    }
    expect(told).toMatchObject([
      { name: "queue/update", payload: { items: [] } },
      { name: "subagents/update" },
      { payload: { response: { stopReason: "end_turn", usage: { used: 1, size: 2 } } } },
    ]);
    const [half, , last] = told.map((frame) => frame.id);
    // Going on from the first of the three frames begins with the queue again and not with the
    // second frame: a catch-up that broke off is repeated as a whole. Going on from the last one,
    // below, brings nothing.
    const again = await readFrames(await follow(id, half)).next();
    expect(again.value).toMatchObject({ name: "queue/update" });
    const nothing = readFrames(await follow(id, last)).next();
    expect(await Promise.race([nothing, pause(200, "silence")])).toBe("silence");
  }
});

/** Stands between a window and the service, and cuts the first answer to a path after so many events. */
async function startCutter(cuts: Map<string, number>): Promise<{ origin: string; close(): void }> {
  const server = createServer((request, response) => {
    // The path includes the query, so a reader that comes back with `?after=` asks for another key
    // than the one in `cuts` and gets through uncut.
    const path = request.url ?? "";
    // The window's own host header names the cutter's port, so it is replaced by the service's.
    const headers = { ...request.headers, host: `127.0.0.1:${service.port}` };
    get(service.origin + path, { headers }, (answer) => {
      response.writeHead(answer.statusCode ?? 0, answer.headers);
      // A path without an entry counts down from infinity and is never cut.
      let left = cuts.get(path) ?? Number.POSITIVE_INFINITY;
      answer.setEncoding("utf8").on("data", (text: string) => {
        // One chunk may carry several events. The split comes after each blank line and keeps it:
        // "a\n\nb\n\n" gives "a\n\n" and "b\n\n", so with a cut of 1 only the first gets through.
        for (const event of text.split(/(?<=\n\n)/)) {
          response.write(event);
          left -= 1;
          if (left > 0) continue;
          // Removing the entry lets the next request for this path pass, and an empty map tells
          // the test that all cuts have happened.
          cuts.delete(path);
          // `destroySoon` first sends what has been written, so the last counted event still
          // arrives; `destroy` could lose it.
          response.socket?.destroySoon();
          return void answer.destroy();
        }
      });
      response.on("close", () => answer.destroy());
    });
  });
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      // `close` alone only refuses new connections and waits for the open ones, which event
      // streams would keep open.
      server.closeAllConnections();
      server.close();
    },
  };
}

test("a window whose connection is cut after any event ends with the stored transcript", async () => {
  const script = "think Well\nsay Hello \nrun echo x\nsay there\nplan One\nusage 1 2\nsay , end";
  const cuts = new Map<string, number>();
  const cutter = await startCutter(cuts);
  const closing = new AbortController();
  const queryClient = new QueryClient();
  const dispatcher = createAcpEventDispatcher({ queryClient });
  const api = clientOf(service);
  // Three tell of the turn before, ten of the script's own.
  const events = Array.from({ length: 13 }, (_, index) => index + 1);
  const shown = (id: string) => useMessageStore.getState().getMessages(id);
  await Promise.all(
    events.map(async (event) => {
      const id = await create();
      await send(id, "say Warm");
      // Set before the window attaches, or its first answer could pass uncut.
      cuts.set(`/api/conversations/${id}/events`, event);
      attachConversationEvents(id, {
        api: { ...api, subscribeConversationEvents: clientOf(cutter).subscribeConversationEvents },
        dispatcher,
        signal: closing.signal,
      });
      // Whoever comes in mid-turn hears less of it.
      await expect.poll(() => shown(id)).toEqual(await api.getMessages(id));
      // Another window has sent it.
      await promptElsewhere(service, id, script);
      // The transcript is fetched once and the store is polled against it. That works because
      // `promptElsewhere` has waited for the end of the turn's answer.
      await expect.poll(() => shown(id)).toEqual(await api.getMessages(id));
    }),
  );
  // Every one of them has happened. The last event may come after the transcript that it tells of.
  await expect.poll(() => cuts.size).toBe(0);
  closing.abort();
  cutter.close();
});

/**
 * Reads the answer to its end, so it settles with the turn. A connection that breaks on the way
 * gives an empty text, which the restart test relies on when it kills the service.
 */
const promptElsewhere = ({ origin }: TestService, id: string, content: string) =>
  fetch(`${origin}/api/conversations/${id}/messages`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ content }),
  }).then((response) => response.text().catch(() => ""));

test("a window that follows a turn ends with the stored transcript, also when the service restarts in between", async () => {
  const first = await startService();
  const id = await create(first);
  const queryClient = new QueryClient();
  const dispatcher = createAcpEventDispatcher({ queryClient });
  const closing = new AbortController();
  const api = clientOf(first);
  attachConversationEvents(id, { api, dispatcher, signal: closing.signal });
  const prompt = (text: string) => promptElsewhere(first, id, text);
  const shown = () => useMessageStore.getState().getMessages(id);

  await prompt("think Well\nsay Hello\nrun echo x");
  await expect.poll(shown).toEqual(await api.getMessages(id));

  const broken = prompt("say Half\nask-permission echo never");
  await expect.poll(shown).toContainEqual(expect.objectContaining({ type: "permission" }));
  // SIGKILL lets no handler run, so the dying service can't record how the turn ended.
  await first.stop("SIGKILL");
  await broken;
  // The same home brings the stored conversation back, and the same port keeps `api` and the
  // attached window pointing at a living service.
  const second = await startService({ home: first.home, port: first.port });
  const stored = await api.getMessages(id);
  expect(stored.at(-1)).toMatchObject({ type: "tool_call", status: "failed" });
  expect(stored.at(-2)).toMatchObject({ content: "Half", stopReason: "disconnect" });
  // The panel of the lost request has gone as well.
  await expect.poll(shown).toEqual(stored);
  closing.abort();
  await second.stop();
});

test("a reader that sleeps is cut off, and the others hear everything", async () => {
  const id = await create();
  await send(id, "say Warm");
  const sleeper = await follow(id);
  const told: AcpEvent[] = [];
  await send(id, "flood 30MB\nsay end", told);
  // 30 × 1024 × 1024 characters of flood and the 3 of "end" make 31,457,283: the reader that kept
  // up has lost none. The sleeper's body was never read meanwhile, so reading it now has to fail.
  expect(textOf(told)).toHaveLength(30 * 1024 * 1024 + 3);
  await expect(sleeper.text()).rejects.toThrow();
});

test("every stream gives a sign of life well before its reader would give it up", async () => {
  const id = await create();
  const prompt = fetch(`${service.origin}/api/conversations/${id}/messages`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ content: "ask-permission echo never" }),
  });
  const responses = [await prompt, await follow(id), await fetch(`${service.origin}/api/events`)];
  // The pause outlasts one heartbeat, so a sign of life should already lie waiting in each of the
  // three streams. That is why reading them, one after the other, may take less than a second in
  // all.
  await pause(HEARTBEAT_MS + 1000);
  const start = performance.now();
  for (const { body } of responses) {
    let text = "";
    for await (const piece of body?.pipeThrough(new TextDecoderStream()) ?? []) {
      // Pieces are gathered because a heartbeat may be split between two of them.
      text += piece;
      if (/^(data: \{\}|:)$/m.test(text)) break;
    }
  }
  expect(performance.now() - start).toBeLessThan(1000);
});
