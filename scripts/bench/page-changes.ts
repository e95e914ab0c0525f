/*
 * Measures the script time behind a click that changes the page, the theme or the language. Each
 * change is a pair of clicks, there and back, so a round ends in the state in which it began.
 * Targets are found anew before each click, and only what follows the press is counted. The three
 * measurements share one window and must keep their order, since the later two need the settings
 * to be open.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { CDPSession, Locator, Page } from "playwright-core";
import { startProgram } from "../../test/e2e/program.ts";
import { settingsFor, startModel } from "../../test/stand-ins/model.ts";
import { type Figure, median } from "./figure.ts";
import { scriptSeconds, watchWork } from "./page-work.ts";

const ROUNDS = 9;
const SCRIPT_LIMIT_MS = 16;
/** Long enough for everything that a click sets off. */
const SETTLING_MS = 400;

/** How much the window computes when the user turns to another page, theme or language. */
export async function pageChanges(): Promise<Figure[]> {
  const model = await startModel();
  const program = await startProgram({ models: settingsFor(model.url) });
  const { page } = program;
  try {
    const session = await watchWork(page);
    const button = (name: string) => page.getByRole("button", { name, exact: true });
    const figures: Figure[] = [];
    // Takes functions, not locators, because a target may need steps of its own before it exists.
    // Both directions go into one median: 9 rounds give 18 values.
    const measure = async (what: string, [there, back]: [() => Promise<Locator>, () => Promise<Locator>]) => {
      const values: number[] = [];
      // The first visit loads what a page alone needs.
      for (const click of [there, back]) await scriptTime(session, page, await click());
      for (let round = 0; round < ROUNDS; round++) {
        for (const click of [there, back]) values.push(await scriptTime(session, page, await click()));
      }
      figures.push({ what, measured: median(values), limit: SCRIPT_LIMIT_MS, unit: "ms of script" });
    };

    await measure("To the settings and back", [
      async () => button("Settings"),
      async () => button("Back to chat"),
    ]);
    // The measurement before ended in the chat, and the theme and language are changed from the
    // settings.
    await button("Settings").click();
    await measure("Another theme", [async () => button("Dark"), async () => button("Light")]);
    // Opens the box before the option is handed over, so that this click is over before scriptTime
    // first reads the counter.
    const language = (name: string) => async () => {
      await page.getByRole("combobox").first().click();
      return page.getByRole("option", { name });
    };
    await measure("Another language", [language("中文"), language("English")]);
    return figures;
  } finally {
    await program.end();
    await model.close();
  }
}

/** What the page's thread spends on scripts after a click, whatever else the machine does. */
async function scriptTime(session: CDPSession, page: Page, target: Locator): Promise<number> {
  // Playwright gives null for an element that isn't visible.
  const box = await target.boundingBox();
  if (!box) throw new Error("There is nothing to click.");
  // Moving there first and waiting keeps the work of hovering out of the figure. The press below
  // needs no further move.
  await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2);
  await wait(SETTLING_MS);
  const before = await scriptSeconds(session);
  await page.mouse.down();
  await page.mouse.up();
  await wait(SETTLING_MS);
  return ((await scriptSeconds(session)) - before) * 1000;
}
