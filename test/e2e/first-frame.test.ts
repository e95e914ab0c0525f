/*
 * Checks the colours on the real screen while the program starts with a saved theme. A first start
 * stores the theme in the home folder, and a second one with the same home is watched at one pixel
 * until its prompt is there. The desktop prefers the opposite theme, so a frame drawn before the
 * saved one is applied would show up.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { givenDisplay } from "../fixtures/display.ts";
import { standInAgent } from "../fixtures/service.ts";
import { prompt } from "./conversation.ts";
import { startProgram } from "./program.ts";

const display = givenDisplay();
/** A place of the window where nothing is written. */
const PLACE = [1300, 800] as const;
const EMPTY_SCREEN = "0,0,0";

/** All colours that a place of the screen takes on while something happens. */
async function coloursDuring(happening: Promise<unknown>): Promise<string[]> {
  const colours = new Set<string>();
  let isOver = false;
  happening.finally(() => {
    isOver = true;
  });
  // Sampling goes on until the start has succeeded or failed, with a short pause that lets other
  // work run in between.
  while (!isOver) {
    colours.add((await display.colorAt(...PLACE)).join());
    await wait(2);
  }
  return [...colours].filter((colour) => colour !== EMPTY_SCREEN);
}

/**
 * Red alone decides, which is enough for backgrounds close to grey.
 */
const isLight = (colour: string) => Number(colour.split(",")[0]) > 127;

test.each([
  ["dark", "a light", {}],
  ["light", "a dark", { GTK_THEME: "Adwaita:dark" }],
])("a %s window doesn't flash on %s desktop", async (theme, _desktop, env) => {
  const home = mkdtempSync(join(tmpdir(), "home-"));
  onTestFinished(() => rmSync(home, { recursive: true, force: true, maxRetries: 5 }));
  const first = await startProgram({ home, agent: standInAgent() });
  onTestFinished(first.end);
  await prompt(first.page).waitFor();
  await first.page.evaluate((chosen) => {
    const saved = JSON.parse(localStorage.getItem("orvek:app-state") ?? '{"state":{},"version":0}');
    saved.state.theme = chosen;
    localStorage.setItem("orvek:app-state", JSON.stringify(saved));
  }, theme);
  await first.page.reload();
  await prompt(first.page).waitFor();
  await first.close();

  const start = startProgram({ home, env }).then(async (second) => {
    onTestFinished(second.end);
    await prompt(second.page).waitFor();
  });
  const colours = await coloursDuring(start);
  await start;
  // Without a single sample of the window the check below would pass on an empty list.
  expect(colours.length).toBeGreaterThan(0);
  // For the dark theme, "255,255,255" counts as light, stays in the list and fails the test.
  expect(colours.filter((colour) => isLight(colour) !== (theme === "light"))).toEqual([]);
});
