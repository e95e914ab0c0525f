import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { CDPSession, Page } from "playwright-core";
import { startProgram } from "../../test/e2e/program.ts";
import { fillHome } from "../../test/fixtures/filled-home.ts";
import { type Figure, median } from "./figure.ts";

const PROJECTS = 200;
const CONVERSATIONS_EACH = 10;
const FRAME_MS = 1000 / 60;
/** A frame that comes this late has missed its turn. */
const LATE_MS = FRAME_MS * 1.5;
const ROUNDS = 3;
const NOTCHES = 150;
const NOTCH_PX = 120;

/** The wheel turned through 2,000 conversations in 200 open projects, beside a list of nothing but words. */
export async function longList(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), "home-"));
  await fillHome(home, {
    projects: Array.from({ length: PROJECTS }, (_, project) => ({
      name: `project-${project}`,
      conversations: Array.from({ length: CONVERSATIONS_EACH }, (_, number) => ({
        id: `${project}-${number}`,
        name: `Conversation ${number} about the samples of project ${project}`,
        status: number % 3 === 0 ? ("interrupted" as const) : ("idle" as const),
      })),
    })),
  });
  const program = await startProgram({ home });
  const { page } = program;
  try {
    const session = await page.context().newCDPSession(page);
    await session.send("Performance.enable", { timeDomain: "threadTicks" });
    await openAllProjects(page);
    const own = await scrollThrough(page, session);
    await page.evaluate(showWordsOnly);
    const bare = await scrollThrough(page, session);
    const list = "a scrolled list of 2,000 conversations";
    return [
      { what: `Late frames in ${list}`, measured: own.lateFrames, limit: bare.lateFrames, unit: "frames" },
      {
        what: `The page's work for a frame of ${list}`,
        measured: own.workMs,
        limit: FRAME_MS / 2,
        unit: "ms",
      },
    ];
  } finally {
    await program.end();
    rmSync(home, { recursive: true, force: true });
  }
}

async function openAllProjects(page: Page): Promise<void> {
  await page.getByRole("button", { name: "project-0", exact: true }).waitFor();
  await page.evaluate((count) => {
    const saved = JSON.parse(localStorage.getItem("orvek:app-state") ?? '{"state":{},"version":2}');
    saved.state.expandedProjectIds = Array.from({ length: count }, (_, number) => `project-${number}`);
    localStorage.setItem("orvek:app-state", JSON.stringify(saved));
  }, PROJECTS);
  await page.reload();
  await page
    .getByRole("button", { name: /^Conversation 0/ })
    .first()
    .waitFor();
  await page.evaluate(loadEverything);
  await page.mouse.move(140, 400);
}

/** Every project shows its first page; asks each for the rest. */
async function loadEverything(): Promise<void> {
  const box = document.querySelector('nav[aria-label="Projects"] > div');
  if (!box) throw new Error("There is no list.");
  for (let isAtEnd = false; !isAtEnd; ) {
    const more = [...box.querySelectorAll("button")].filter((button) => button.textContent === "Load more");
    for (const button of more) button.click();
    await new Promise((resolve) => setTimeout(resolve, more.length > 0 ? 60 : 0));
    if (more.length > 0) continue;
    isAtEnd = box.scrollTop + box.clientHeight >= box.scrollHeight - 1;
    box.scrollTop += box.clientHeight;
  }
  box.scrollTop = 0;
}

/** Puts as many plain lines in the list's place. */
function showWordsOnly(): void {
  const box = document.querySelector('nav[aria-label="Projects"] > div');
  if (!box) throw new Error("There is no list.");
  const lines = Array.from({ length: box.scrollHeight / 28 }, (_, number) => `<p>Line ${number}</p>`);
  const words = document.createElement("div");
  words.innerHTML = lines.join("");
  words.style.cssText = "height:100%;overflow-y:auto;line-height:28px";
  box.replaceWith(words);
}

/** The best of a few turns down and up again: what else the machine does comes and goes, what the page does stays. */
async function scrollThrough(page: Page, session: CDPSession) {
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

async function workSeconds(session: CDPSession): Promise<number> {
  const { metrics } = await session.send("Performance.getMetrics");
  const parts = ["ScriptDuration", "RecalcStyleDuration", "LayoutDuration"];
  return metrics.reduce((sum, { name, value }) => sum + (parts.includes(name) ? value : 0), 0);
}
