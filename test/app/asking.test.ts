/** Nobody answers an agent with a key or click that was meant for something else. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { scratchFolder } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

/**
 * The service's home is also the conversation's workspace, so a command such as `touch typed`
 * leaves its file in the very folder where `ran` looks for it.
 */
const home = scratchFolder();
const ran = (name: string) => existsSync(join(home, name));
let pages: Pages;
let page: Page;

beforeAll(async () => {
  pages = await openPages({ home });
});
afterEach(() => page?.context().close());
afterAll(() => pages?.close());

const panel = () => page.getByRole("region", { name: "Permission required" });
const prompt = () => page.getByRole("textbox", { name: "Enter your research question..." });
const button = (name: string) => page.getByRole("button", { name, exact: true });

/** Whatever kind of field it is. */
const written = () =>
  prompt().evaluate((field: HTMLElement) => {
    // biome-ignore lint/performance/useDomNodeTextContent: a line break that nobody wants must show
    return (field as HTMLInputElement).value ?? field.innerText;
  });
const wait = (milliseconds: number) => page.clock.runFor(milliseconds);

/** A conversation in whose window time can be moved. */
async function ask(...script: string[]): Promise<void> {
  const { body } = await pages.service.call("POST", "/api/conversations", {
    type: "acp",
    name: "Reefs",
    extra: { backend: "stand-in", workspace: home },
  });
  page = await pages.open(`/conversation/${body.id}`);
  // The clock is replaced before the prompt is sent, so the panel's delays are counted on a clock
  // that `wait` can push forward without real waiting.
  await page.clock.install();
  await prompt().fill(script.join("\n"));
  await page.keyboard.press("Enter");
}

test("who goes on typing, or reads their own words again before Enter, allows nothing", async () => {
  await ask("ask-permission touch typed");
  let words = "";
  // A round counts when the panel is open at its end, and two must count. If the panel opens
  // during the third round, rounds three and four count, so at least one whole phrase is typed
  // while it is open.
  for (let afterwards = 0; afterwards < 2; afterwards += (await panel().isVisible()) ? 1 : 0) {
    await page.keyboard.type("compare the reefs ");
    words += "compare the reefs ";
  }
  // With an empty field 1000 ms of rest let Enter answer, as the next test shows. Here the field
  // holds words, so even after 1500 ms Enter must neither allow the command nor send them.
  await wait(1500);
  await page.keyboard.press("Enter");
  expect(await written()).toBe(words);
  expect(await panel().isVisible()).toBe(true);
  expect(ran("typed")).toBe(false);
});

test("hands that rest answer one panel after the other by keyboard, and go on writing", async () => {
  await ask("ask-permission touch first", "ask-permission touch second", "ask-permission touch third");
  for (const [name, key] of [
    ["first", "Enter"],
    ["second", "Escape"],
    ["third", "Enter"],
  ] as const) {
    // The panels share one name, so the command's text tells whether the next one has come.
    await panel().getByText(`touch ${name}`).waitFor();
    await page.keyboard.press(key);
    expect(await panel().isVisible(), "a key that comes too soon").toBe(true);
    await wait(1000);
    // The same key counts after the rest: Enter allows and Escape refuses, which is why the file
    // `second` must be missing at the end.
    await page.keyboard.press(key);
    await panel().getByText(`touch ${name}`).waitFor({ state: "detached" });
  }
  await page.keyboard.type("Thanks");
  expect(await written()).toBe("Thanks");
  await button("Send").waitFor();
  expect([ran("first"), ran("second"), ran("third")]).toEqual([true, false, true]);
});

test("a letter typed at a panel goes on in the field", async () => {
  await ask("ask-permission touch letter");
  await panel().waitFor();
  await wait(1000);
  await page.keyboard.type("No, wait\n");
  expect(await written()).toBe("No, wait");
  expect(await panel().isVisible()).toBe(true);
});

test("a question is answered by keyboard alone", async () => {
  await ask("ask Which? / North / South");
  await page.getByRole("button", { name: "South" }).waitFor();
  // Each attempt moves the clock on by a second, until the focus has left the prompt.
  await expect
    .poll(async () => {
      await wait(1000);
      return prompt().evaluate((field) => field.contains(document.activeElement));
    })
    .toBe(false);
  for (const key of ["ArrowDown", "Enter", "ArrowDown", "Tab", "Tab", "Enter"])
    await page.keyboard.press(key);
  await page.getByText('"content":{"question_0":"South"}').waitFor();
  await page.keyboard.type("Thanks");
  expect(await written()).toBe("Thanks");
});

test("quick clicks mean what was there at the first one", async () => {
  await ask("ask-permission touch once", "ask-permission touch twice", "silence");
  await panel().waitFor();
  await wait(500);
  const allow = await panel().getByRole("button", { name: "Allow", exact: true }).boundingBox();
  // Clicks go to fixed coordinates because a locator would look for the button anew. The second
  // click has to land where the first one did, whatever stands there by then.
  const clickOn = (place: typeof allow) => page.mouse.click((place?.x ?? 0) + 9, (place?.y ?? 0) + 9);
  await clickOn(allow);
  await panel().getByText("touch twice").waitFor();
  await clickOn(allow);
  expect(await panel().getByText("touch twice").isVisible()).toBe(true);

  await prompt().fill("Half a thou");
  const stop = await button("Stop").boundingBox();
  // Send takes the place of Stop. The second click there must not send the half-written words, and
  // the typing after it needs the focus still in the field.
  await clickOn(stop);
  await button("Send").waitFor();
  await clickOn(stop);
  await page.keyboard.type("ght");
  expect(await written()).toBe("Half a thought");
  expect(ran("twice")).toBe(false);
});
