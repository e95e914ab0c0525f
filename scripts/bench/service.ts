/*
 * Measures a built service over HTTP in three stages: the delay from agent to reader, its
 * behaviour under a flood, and the speed of its answers on a filled home. The first two share one
 * running service and come one after the other, so the flood doesn't weigh on the delays; the
 * third starts a service of its own. Conversations are made by create and driven by send, whose
 * streamed answer goes through readFrames and wordsIn to become text.
 */
import { fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { readEvents, readFrames } from "../../test/fixtures/events.ts";
import { startService, type TestService } from "../../test/fixtures/service.ts";
import { NATIVE_MODULE, SERVICE } from "../build.ts";
import { type Figure, median, percentile } from "./figure.ts";
import { fillHome, SEARCHES } from "./filled-home.ts";
import { memoryOf } from "./process-memory.ts";

const TURNS = 8;
const WORDS = 100;
/**
 * Added to the median of the bare relay on the same machine, so the limit moves with the machine:
 * a bare median of 0.8 ms allows 3.8 ms.
 */
const RELAY_ALLOWANCE_MS = 3;
const FLOOD_MB = 100;
const ROUNDS = 20;

const startBuilt = (home?: string) =>
  startService({
    ...(home && { home }),
    entry: join(SERVICE, "index.js"),
    env: { ORVEK_NATIVE_BINDING: NATIVE_MODULE },
  });

/** The background service by itself: agents at work, an agent that floods, and a user with years of conversations. */
export async function service(): Promise<Figure[]> {
  const running = await startBuilt();
  try {
    const figures = [await lineToReader(running), ...(await flood(running))];
    return [...figures, ...(await largeHome())];
  } finally {
    await running.stop();
  }
}

/** From the moment when an agent writes a line to the moment when a window has it. */
async function lineToReader(running: TestService): Promise<Figure> {
  const relay = fork(join(import.meta.dirname, "bare-relay.ts"));
  const [port] = await once(relay, "message");
  const bare = await inParallel(async () => {
    const delays: number[] = [];
    for await (const { data } of readEvents(await fetch(`http://127.0.0.1:${port}/${WORDS}`))) {
      delays.push(age(data));
    }
    return delays;
  });
  // The relay is gone before the service is measured, so it takes no processor time from it.
  relay.kill();
  const measured = await inParallel(async () => {
    const delays: number[] = [];
    for await (const { payload } of readFrames(
      await send(running, await create(running), `clock ${WORDS}`),
    )) {
      const text = wordsIn(payload);
      if (text) delays.push(age(text));
    }
    return delays;
  });
  return {
    what: `From an agent's line to its reader, ${TURNS} turns at a time`,
    measured: median(measured),
    limit: median(bare) + RELAY_ALLOWANCE_MS,
    unit: "ms",
  };
}

async function inParallel(measure: () => Promise<number[]>): Promise<number[]> {
  return (await Promise.all(Array.from({ length: TURNS }, measure))).flat();
}

/**
 * A stamp must be in nanoseconds of the monotonic clock, which processes on one machine share. The
 * subtraction is done in BigInt, since a large count could lose digits as a Number; a difference
 * of 1,500,000 gives 1.5 ms.
 */
const age = (stamp: string) => Number(process.hrtime.bigint() - BigInt(stamp)) / 1e6;

async function flood(running: TestService): Promise<Figure[]> {
  const id = await create(running);
  // Reading to the end lets the first answer finish before anyone follows the conversation.
  await (await send(running, id, "say Ready")).text();
  const follow = () => fetch(`${running.origin}/api/conversations/${id}/events`);
  // Nobody reads its answer.
  const asleep = await follow();
  const awake = follow().then(endOf);
  const sender = send(running, id, `flood ${FLOOD_MB}MB\nsay The end`).then(endOf);
  let isOver = false;
  const calls: number[] = [];
  let memory = 0;
  const others = (async () => {
    while (!isOver) {
      const start = performance.now();
      await running.call("GET", "/api/conversations?offset=0&limit=20");
      calls.push(performance.now() - start);
      memory = Math.max(memory, memoryOf(running.process));
      await pause(20);
    }
  })();
  const ends = await Promise.all([awake, sender]);
  isOver = true;
  await others;
  // The unread body would keep its connection open; a failed cancel changes no figure.
  await asleep.body?.cancel().catch(() => {});
  const during = `during ${FLOOD_MB} MB of output with a window asleep`;
  return [
    { what: `The service's memory ${during}`, measured: memory, limit: 300, unit: "MB" },
    { what: `Other calls (p95) ${during}`, measured: percentile(calls, 95), limit: 50, unit: "ms" },
    {
      what: "Awake readers that missed its end",
      measured: ends.filter((words) => !words.endsWith("The end")).length,
      limit: 0,
      unit: "readers",
    },
  ];
}

/** The last words before the turn was over. */
async function endOf(response: Response): Promise<string> {
  let words = "";
  for await (const { name, payload } of readFrames(response)) {
    // Twenty letters are enough to recognise The end, even if it comes in pieces, and the flood
    // doesn't pile up in this process.
    words = (words + (wordsIn(payload) ?? "")).slice(-20);
    // A completion that comes before any text isn't taken for the end of the turn.
    if (name === "session/prompt/complete" && words) break;
  }
  return words;
}

async function largeHome(): Promise<Figure[]> {
  const { home, longId } = await fillHome();
  const running = await startBuilt(home);
  const time = async (path: string) => {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      const start = performance.now();
      // The body is read too, so the time covers the whole answer and not just its headers.
      await (await fetch(running.origin + path)).arrayBuffer();
      times.push(performance.now() - start);
    }
    return median(times);
  };
  try {
    const searches: number[] = [];
    for (const text of SEARCHES) {
      // Each search counts with the median of its 20 rounds; the slowest of these medians becomes
      // the figure.
      searches.push(await time(`/api/conversations/search?q=${encodeURIComponent(text)}&limit=20`));
    }
    return [
      {
        what: "A transcript of 5,000 entries",
        measured: await time(`/api/conversations/${longId}/messages`),
        limit: 50,
        unit: "ms",
      },
      {
        what: "A page of 10,000 conversations",
        measured: await time("/api/conversations?offset=5000&limit=40"),
        limit: 10,
        unit: "ms",
      },
      { what: "The slowest search through them", measured: Math.max(...searches), limit: 100, unit: "ms" },
    ];
  } finally {
    await running.stop();
  }
}

async function create(running: TestService): Promise<string> {
  const { body } = await running.call("POST", "/api/conversations", { name: "", extra: { workspace: "" } });
  return body.id;
}

/**
 * Resolves when the headers are there; the answer may still be streaming, and the caller has to
 * read it.
 */
const send = ({ origin }: TestService, id: string, content: string) =>
  fetch(`${origin}/api/conversations/${id}/messages`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ content }),
  });

function wordsIn(payload: unknown): string | undefined {
  return (payload as { update?: { content?: { text?: string } } }).update?.content?.text;
}
