/*
 * Opens generated files in the running program and measures how long each takes to show, the
 * longest task an opening causes and the frames that come late in scrolling. The files are written
 * below the program's home before their folder is opened; then each opening goes through
 * timeToShow, which starts a watch inside the page, clicks and waits for the watch to end. All
 * measurements share one page, so their order counts: the watch has to tell new content from what
 * was on the screen at the click.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { openFilesOf } from "../../test/e2e/files.ts";
import { startProgram } from "../../test/e2e/program.ts";
import { pdfFile } from "../../test/fixtures/pdf-file.ts";
import type { Figure } from "./figure.ts";
import { longestTaskMs, scrollThrough, watchWork } from "./page-work.ts";

const PATIENCE_MS = 180_000;
const TEXT_LETTERS = 1_500_000;
const TABLE_ROWS = 100_000;

/** What a user waits for when he opens a large file, and how long the page is held up meanwhile. */
export async function previews(): Promise<Figure[]> {
  const program = await startProgram();
  const { page, home } = program;
  // Nothing here has a limit of its own: a busy machine measures later, not worse.
  page.setDefaultTimeout(PATIENCE_MS);
  try {
    const folder = join(home, "reefs");
    mkdirSync(folder);
    for (const [name, text] of Object.entries(largeFiles())) writeFileSync(join(folder, name), text);
    const file = await openFilesOf(page, folder);
    const session = await watchWork(page);
    const open = (name: string, sign: string) => timeToShow(page, () => file(name).click(), sign);
    // The time is dropped, so whatever the page does just once for its first code view stays out
    // of the figures below.
    await open("first.txt", "[data-code-tokens]");

    const figures: Figure[] = [];
    for (const [what, name, sign] of [
      ["A text of 1.5 million letters", "text.ts", "[data-code-tokens]"],
      ["A table of 100,000 rows", "table.csv", "[role=gridcell]"],
    ] as const) {
      const opened = await open(name, sign);
      await open("first.txt", "[data-code-tokens]");
      // It would be found as it was left, which is no work.
      await page.getByRole("tab", { name }).press("Delete");
      const held = await longestTaskMs(page, async () => void (await open(name, sign)));
      await page.locator(sign).filter({ visible: true }).first().hover();
      const { lateFrames } = await scrollThrough(page, session);
      figures.push(
        { what: `${what} opens`, measured: opened, limit: 500, unit: "ms" },
        { what: `${what}: longest task`, measured: held, limit: 50, unit: "ms" },
        { what: `${what}: late frames when it is scrolled`, measured: lateFrames, limit: 0, unit: "frames" },
      );
    }
    const page1 = "img[src^=blob]";
    figures.push(
      { what: "A PDF's first page", measured: await open("short.pdf", page1), limit: 2000, unit: "ms" },
      { what: "The first of 1,000 pages", measured: await open("long.pdf", page1), limit: 3500, unit: "ms" },
    );
    return figures;
  } finally {
    await program.end();
  }
}

function largeFiles(): Record<string, string> {
  // 68 letters with its line break; repeat drops the fraction of 1,500,000 / 68, so the text has
  // 22,058 lines and 1,499,944 letters.
  const line = '  const site = await readSamples("north.csv", { cover: 12 }); // 珊瑚\n';
  // The quotes keep the comma inside one field, so the row has six fields like the header.
  const row = 'Reef,"north, south",12,7.5,2024,seen by two divers\n';
  const page = (_: unknown, index: number) => `Page ${index + 1}: coral`;
  return {
    "first.txt": "first",
    "text.ts": line.repeat(TEXT_LETTERS / line.length),
    "table.csv": `site,side,cover,depth,year,remark\n${row.repeat(TABLE_ROWS)}`,
    "short.pdf": pdfFile(Array.from({ length: 10 }, page)),
    "long.pdf": pdfFile(Array.from({ length: 1000 }, page)),
  };
}

/** From the click to the frame after the one that has the sign of the content, on the page's own clock. */
async function timeToShow(page: Page, click: () => Promise<void>, sign: string): Promise<number> {
  // Not awaited yet: the promise ends only after a click, so waiting here would never get to the
  // click below.
  const elapsed = page.evaluate(
    (selector) =>
      new Promise<number>((resolve) => {
        let clickedAt = Number.NaN;
        let old: Element | undefined;
        // Tabs out of sight may hold the same.
        const find = () =>
          [...document.querySelectorAll(selector)].find((element) =>
            element.checkVisibility({ visibilityProperty: true }),
          );
        // Capturing on the window comes before the handlers of the clicked element, so old is what
        // was in view before they change anything.
        addEventListener(
          "click",
          () => {
            clickedAt = performance.now();
            old = find();
          },
          { capture: true, once: true },
        );
        const look = () => {
          const found = find();
          // Both text files have the same sign, so an element counts only if it isn't the one seen
          // at the click; before the click nothing counts.
          if (Number.isNaN(clickedAt) || !found || found === old) requestAnimationFrame(look);
          else requestAnimationFrame(() => resolve(performance.now() - clickedAt));
        };
        look();
      }),
    sign,
  );
  await click();
  return elapsed;
}
