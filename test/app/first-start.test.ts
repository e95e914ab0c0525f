/** From an empty home to the first answer. */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { scratchFolder, standInAgent } from "../fixtures/service.ts";
import { startModel } from "../stand-ins/model.ts";
import { openPages, type Pages } from "./pages.ts";

let model: Awaited<ReturnType<typeof startModel>>;
let pages: Pages;
let page: Page;

beforeAll(async () => {
  model = await startModel({ key: "secret-key" });
});
// Each test gets a fresh home, because setting up a model service changes it for good.
beforeEach(async () => {
  pages = await openPages({
    home: scratchFolder(),
    agents: [{ ...standInAgent(), envStrategy: "opencode-config" }],
  });
  page = await pages.open();
  await page.getByText("No model service is set up yet").waitFor();
});
afterEach(() => pages?.close());
afterAll(() => model?.close());

const button = (name: string) => page.getByRole("button", { name, exact: true });
/** A list to choose from has a second, silent element of the same name. */
const field = (name: string) => page.getByLabel(name).first();
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/** Whoever types blindly would type elsewhere on a slow machine. */
const hasFocus = (name: string) =>
  expect.poll(() => field(name).evaluate((element) => element === document.activeElement)).toBe(true);

test("with the keyboard alone", async () => {
  // Nothing is clicked first, so the prompt must have the focus from the start.
  await page.keyboard.type("say Two of them do.");
  await press("Enter");
  await page.getByText("No model configured").waitFor();
  // Enter takes the offered way to the form, where the name is the first field to fill.
  await press("Enter");
  await hasFocus("Name");
  await page.keyboard.type("Practice");
  await press("Tab");
  await page.keyboard.type(model.url);
  await press("Tab");
  await page.keyboard.type("secret-key");
  await press("Tab", "Tab", "Tab");
  await hasFocus("Models");
  await press("ArrowDown");
  // The model's name comes from the service just entered, so the list can offer it only once
  // address and key have worked.
  await page.getByRole("option", { name: "practice-large" }).waitFor();
  await press("ArrowDown", "Enter");
  await button("Remove practice-large").waitFor();
  // Escape closes the list and leaves the form open for Enter to save.
  await press("Escape", "Enter");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // The prompt that couldn't be sent is still there and has the focus again, so one Enter sends
  // it.
  await expect.poll(() => page.locator(":focus").innerText()).toContain("Two of them do.");
  await press("Enter");
  await page.getByText("Two of them do.", { exact: true }).waitFor();
  const { body } = await pages.service.call("GET", "/api/models");
  // The service gives the provider its id, so the expected value is taken from the same answer.
  expect(body.defaultModel).toEqual({ providerId: body.enabled[0], model: "practice-large" });
});
