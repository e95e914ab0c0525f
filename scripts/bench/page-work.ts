/** What a page's thread does, whatever else the machine is busy with. */
import type { CDPSession, Locator, Page } from "playwright-core";
import { median } from "./figure.ts";

export const FRAME_MS = 1000 / 60;
/** A frame that comes this late has missed its turn. */
const LATE_MS = FRAME_MS * 1.5;
const ROUNDS = 3;
const NOTCHES = 150;
const NOTCH_PX = 120;
const TYPED = "how do the reefs of the north compare with these? ";
const KEY_INTERVAL_MS = 60;

export async function watchWork(page: Page): Promise<CDPSession> {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  return session;
}

export async function scriptSeconds(session: CDPSession): Promise<number> {
  const { metrics } = await session.send("Performance.getMetrics");
  return metrics.find(({ name }) => name === "ScriptDuration")?.value ?? 0;
}

/** From the click to the frame after the one that has a new element for the selector, on the page's own clock. */
export async function timeToShow(page: Page, selector: string, click: () => Promise<void>): Promise<number> {
  const elapsed = page.evaluate(
    (selector) =>
      new Promise<number>((resolve) => {
        let clickedAt = Number.NaN;
        let old: Element | null = null;
        const noteClick = () => {
          clickedAt = performance.now();
          old = document.querySelector(selector);
        };
        addEventListener("click", noteClick, { capture: true, once: true });
        const look = () => {
          const found = document.querySelector(selector);
          if (Number.isNaN(clickedAt) || !found || found === old) requestAnimationFrame(look);
          else requestAnimationFrame(() => resolve(performance.now() - clickedAt));
        };
        look();
      }),
    selector,
  );
  await click();
  return elapsed;
}

/** The longest time for which the page could not have answered its user. */
export async function longestTaskMs(page: Page, work: () => Promise<void>): Promise<number> {
  const events = await traceWork(page, work);
  const kept = events.filter((event) => event.name === KEPT_FOR_DEBUGGER);
  const asked = events.filter((event) => event.args?.chrome_mojo_event_info?.mojo_interface_tag === DEBUGGER);
  return events
    .filter((event) => event.name === "RunTask" && !asked.some((question) => isInside(question, event)))
    .map(
      (task) =>
        workMs(task) -
        kept.filter((event) => isInside(event, task)).reduce((sum, event) => sum + workMs(event), 0),
    )
    .reduce((longest, ms) => Math.max(longest, ms), 0);
}

/** What a letter in the field keeps the page busy with before the next frame; half of them take less. */
export async function keyMs(page: Page, field: Locator): Promise<number> {
  await field.click();
  // What happens once, for the first letter, is over.
  await page.keyboard.type("So ");
  const events = await traceWork(page, () => page.keyboard.type(TYPED, { delay: KEY_INTERVAL_MS }));
  const letters = events.filter(({ args }) => args?.data?.type === "beforeinput");
  const tasks = events.filter((event) => event.name === "RunTask");
  return median(letters.map((letter) => workMs(tasks.find((task) => isInside(letter, task)) ?? letter)));
}

/** What the page's own thread has done meanwhile. */
async function traceWork(page: Page, work: () => Promise<void>): Promise<TraceEvent[]> {
  const browser = page.context().browser();
  if (!browser) throw new Error("The page has no browser.");
  await browser.startTracing(page, {
    categories: [
      "disabled-by-default-devtools.timeline",
      "devtools.timeline",
      "toplevel",
      "blink",
      "blink.user_timing",
    ],
  });
  // Starting to watch takes the page's time, too.
  await page.evaluate((begin) => void performance.mark(begin), BEGIN);
  await work();
  const { traceEvents }: { traceEvents: TraceEvent[] } = JSON.parse(String(await browser.stopTracing()));
  const pageThreads = new Set(
    traceEvents
      .filter((event) => event.name === "thread_name" && event.args?.name === "CrRendererMain")
      .map((event) => `${event.pid}:${event.tid}`),
  );
  const begin = traceEvents.find(({ name }) => name === BEGIN)?.ts ?? 0;
  return traceEvents.filter(({ pid, tid, ts }) => ts >= begin && pageThreads.has(`${pid}:${tid}`));
}

const BEGIN = "the work begins";

/** Only while somebody measures, the browser makes a text of everything that has been loaded. */
const KEPT_FOR_DEBUGGER = "ResponseBodyLoader::DidFinishLoadingBody";

/** What it asks of the page is no work for the user either. */
const DEBUGGER = "blink.mojom.DevToolsSession";

function workMs({ tdur, dur = 0 }: TraceEvent): number {
  return (tdur ?? dur) / 1000;
}

function isInside(event: TraceEvent, task: TraceEvent): boolean {
  return event.tid === task.tid && event.ts >= task.ts && event.ts < task.ts + (task.dur ?? 0);
}

interface TraceEvent {
  name: string;
  ts: number;
  pid: number;
  tid: number;
  /** In microseconds, as the clock and as the thread counts them. */
  dur?: number;
  tdur?: number;
  args?: {
    name?: string;
    data?: { type?: string };
    chrome_mojo_event_info?: { mojo_interface_tag?: string };
  };
}

/** The best of a few turns down and up again: what else the machine does comes and goes, what the page does stays. */
export async function scrollThrough(page: Page, session: CDPSession) {
  const turns = [];
  for (let round = 0; round < ROUNDS; round++) {
    turns.push(await turnWheel(page, session, NOTCH_PX), await turnWheel(page, session, -NOTCH_PX));
  }
  return {
    lateFrames: Math.min(...turns.map((turn) => turn.lateFrames)),
    workMs: median(turns.map((turn) => turn.workMs)),
  };
}

async function turnWheel(page: Page, session: CDPSession, notchPx: number) {
  await page.evaluate(() => {
    const frames: number[] = [];
    Object.assign(globalThis, { frames });
    const note = (time: number) => {
      frames.push(time);
      if ((globalThis as unknown as { frames: number[] }).frames === frames) requestAnimationFrame(note);
    };
    requestAnimationFrame(note);
  });
  const before = await workSeconds(session);
  for (let notch = 0; notch < NOTCHES; notch++) await page.mouse.wheel(0, notchPx);
  await page.waitForTimeout(300);
  const work = (await workSeconds(session)) - before;
  const times = await page.evaluate(() => (globalThis as unknown as { frames: number[] }).frames);
  const lateFrames = times.filter((time, at) => time - (times[at - 1] ?? time) > LATE_MS).length;
  return { lateFrames, workMs: (work * 1000) / times.length };
}

export async function workSeconds(session: CDPSession): Promise<number> {
  const { metrics } = await session.send("Performance.getMetrics");
  const parts = ["ScriptDuration", "RecalcStyleDuration", "LayoutDuration"];
  return metrics.reduce((sum, { name, value }) => sum + (parts.includes(name) ? value : 0), 0);
}
