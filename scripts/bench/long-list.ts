/*
 * Scrolls the program's project list and then a plain list of about the same height, and sets the
 * late frames of the first against those of the second. The home is filled before the program
 * starts, and the list is unfolded and loaded in full before the first scroll. The plain list
 * comes last, because it replaces the real one in the page.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { startProgram } from "../../test/e2e/program.ts";
import { fillHome } from "../../test/fixtures/filled-home.ts";
import type { Figure } from "./figure.ts";
import { FRAME_MS, scrollThrough, watchWork } from "./page-work.ts";

const PROJECTS = 200;
const CONVERSATIONS_EACH = 10;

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
    const session = await watchWork(page);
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
  // Marks the projects as unfolded in the saved state before the reload, so that the page starts
  // with it. The count is passed along because the function runs in the page, where this module's
  // constants don't exist.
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
  // The wheel acts on what lies under the pointer, so it is put over the list; the plain list
  // later takes the same place.
  await page.mouse.move(140, 400);
}

/** Every project shows its first page; asks each for the rest. */
async function loadEverything(): Promise<void> {
  const box = document.querySelector('nav[aria-label="Projects"] > div');
  if (!box) throw new Error("There is no list.");
  for (let isAtEnd = false; !isAtEnd; ) {
    const more = [...box.querySelectorAll("button")].filter((button) => button.textContent === "Load more");
    for (const button of more) button.click();
    // After clicks, the new rows get 60 ms to come in. The same place is then searched again, as
    // another "Load more" may have appeared.
    await new Promise((resolve) => setTimeout(resolve, more.length > 0 ? 60 : 0));
    if (more.length > 0) continue;
    // Worked out before scrolling on, so that the last view is searched too. At 1200 of 2000 with
    // a height of 800, 2000 >= 1999 ends the loop; the one pixel allows for fractions.
    isAtEnd = box.scrollTop + box.clientHeight >= box.scrollHeight - 1;
    box.scrollTop += box.clientHeight;
  }
  box.scrollTop = 0;
}

/** Puts as many plain lines in the list's place. */
function showWordsOnly(): void {
  const box = document.querySelector('nav[aria-label="Projects"] > div');
  if (!box) throw new Error("There is no list.");
  // At 28 px a line, a height of 56,000 px gives 2,000 lines, so both lists have about the same
  // way to scroll.
  const lines = Array.from({ length: box.scrollHeight / 28 }, (_, number) => `<p>Line ${number}</p>`);
  const words = document.createElement("div");
  words.innerHTML = lines.join("");
  words.style.cssText = "height:100%;overflow-y:auto;line-height:28px";
  box.replaceWith(words);
}
