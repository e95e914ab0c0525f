/** What a reader sees while an agent works: the newest words, one end, and what he is asked to allow. */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest";
import { givenDisplay } from "../fixtures/display.ts";
import { standInAgent } from "../fixtures/service.ts";
import { type StandInModel, settingsFor, startModel } from "../stand-ins/model.ts";
import {
  answerPermission,
  chooseAgent,
  openProject,
  permission,
  prompt,
  send,
  turnEnd,
} from "./conversation.ts";
import { type RunningProgram, startProgram } from "./program.ts";

givenDisplay();
let model: StandInModel;
let program: RunningProgram;
beforeAll(async () => {
  model = await startModel({ tokensPerSecond: 300 });
});
afterAll(() => model.close());
// The model is shared, but each test gets a fresh program, so no scroll position, file or
// conversation carries over from the test before.
beforeEach(async () => {
  program = await startProgram({ models: settingsFor(model.url), agent: standInAgent() });
  onTestFinished(program.end);
  await openProject(program.page, program.workspace);
  await chooseAgent(program.page, "Claude Code");
});

test("the end of a long turn is in sight and shows once, and a reader who goes up is left alone", async () => {
  const { page, workspace } = program;
  const log = Array.from({ length: 60 }, (_, line) => `line ${line}`).join("\n");
  writeFileSync(join(workspace, "survey.log"), log);
  // Two full turns come first so that the conversation has enough text above its end for the later
  // scrolling to have an effect.
  for (const text of ["400 words about corals", "Read survey.log"]) {
    await send(page, text);
    await turnEnd(page);
  }
  // Watching starts between turns, so the first name noted is the resting button.
  const buttons = await watchSendButton(page);
  await send(page, "Run touch seen, then read survey.log");
  await answerPermission(page, "Allow");
  await turnEnd(page);
  // A distance under 2 instead of exactly 0 leaves room for fractions of a pixel.
  await expect.poll(() => distanceToEnd(page)).toBeLessThan(2);
  // The whole turn, with its pause for permission, may show just one change to Stop and one back.
  // A button that flickered in between would add further names to the list.
  expect(await buttons()).toEqual(["Send", "Stop", "Send"]);

  await send(page, "400 words about kelp, slowly");
  // The answer has to be under way before the wheel turns, or the test would not show that new
  // words leave the reader where he is.
  await page.getByText("A few words about kelp").waitFor();
  await page.mouse.move(700, 300);
  await page.mouse.wheel(0, -400);
  await expect.poll(() => distanceToEnd(page)).toBeGreaterThan(300);
  const words = await page.getByRole("article").last().innerText();
  // New text has to arrive after the scroll. Only then does the distance checked next prove that
  // the growing answer didn't pull the reader down again.
  await expect.poll(() => page.getByRole("article").last().innerText()).not.toBe(words);
  expect(await distanceToEnd(page)).toBeGreaterThan(300);
});

test("an edit is seen before it is allowed, and the turn can be stopped instead", async () => {
  const { page, workspace } = program;
  const file = join(workspace, "reef.ts");
  writeFileSync(file, 'const greeting = "hello";\n');
  await send(page, "Change hello to goodbye in reef.ts");
  await permission(page).getByText("goodbye").waitFor();
  // Stop is pressed in place of an answer to the permission, so the edit is still pending and the
  // file must keep its old word.
  await page.getByRole("button", { name: "Stop" }).click();
  await turnEnd(page);
  await page.getByText("Manually stopped").waitFor();
  expect(readFileSync(file, "utf8")).toContain("hello");
  await expect.poll(() => prompt(page).evaluate((field) => field === document.activeElement)).toBe(true);
});

/** Answers which button the prompt has had since, one after the other. */
async function watchSendButton(page: Page): Promise<() => Promise<string[]>> {
  // The handle keeps the array itself alive in the page, where the observer goes on adding to it.
  // Each call of the returned function takes a copy of what has been seen up to then.
  const seen = await page.evaluateHandle(() => {
    const names: string[] = [];
    const look = () => {
      const name = document.querySelector("main :is([aria-label=Send], [aria-label=Stop])")?.ariaLabel;
      // The observer fires on every change in the body, so a name counts only when it differs from
      // the last one noted: Send, Send, Stop, Stop, Send becomes Send, Stop, Send.
      if (name && name !== names.at(-1)) names.push(name);
    };
    look();
    new MutationObserver(look).observe(document.body, { subtree: true, childList: true, attributes: true });
    return names;
  });
  return () => seen.jsonValue();
}

function distanceToEnd(page: Page): Promise<number> {
  return page
    .getByRole("article")
    .last()
    .evaluate((article) => {
      // The article doesn't scroll itself, so the way goes up to the nearest ancestor that does.
      // With a content height of 2000, a visible height of 600 and a scroll position of 1100, 300
      // pixels remain below. Without such an ancestor the result is NaN, which fails both the
      // less-than and the greater-than checks.
      let box = article.parentElement;
      while (box && getComputedStyle(box).overflowY !== "auto") box = box.parentElement;
      return box ? box.scrollHeight - box.clientHeight - box.scrollTop : Number.NaN;
    });
}
