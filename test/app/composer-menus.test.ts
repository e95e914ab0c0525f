/** What the composer shows is what the agent works with. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { scratchFolder } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

/** The settings know more of the agent's models than it says itself. */
const MODELS = {
  enabled: ["stand-in"],
  providers: {
    "stand-in": {
      id: "stand-in",
      name: "Reef models",
      baseUrl: "http://127.0.0.1:9",
      apiKey: "key",
      models: ["large", "small"],
      modelOptions: { large: { contextWindow: 200_000 }, small: { reasoning: true } },
    },
  },
};

let pages: Pages;
beforeAll(async () => {
  const home = scratchFolder();
  mkdirSync(join(home, ".orvek"));
  // The settings must lie in the home before the service starts on it.
  writeFileSync(join(home, ".orvek", "settings.json"), JSON.stringify({ models: MODELS }));
  pages = await openPages({ home });
});
afterAll(() => pages?.close());

/**
 * Matches the start of a button's name: "Model" finds the menu whatever is chosen, while "Model:
 * small" also checks the choice. The name goes into a regular expression unescaped.
 */
const menu = (page: Page, name: string) =>
  page.getByRole("main").getByRole("button", { name: new RegExp(`^${name}`) });

async function choose(page: Page, name: string, entry: string) {
  await menu(page, name).click();
  await page.getByRole("menuitem", { name: entry }).click();
}

/**
 * Waits until Send is enabled before pressing Enter. It doesn't wait for an answer, so it also
 * serves where the composer is expected to hold the prompt back.
 */
async function ask(page: Page, script: string) {
  const field = page.getByRole("main").getByRole("textbox");
  await field.fill(script);
  await expect.poll(() => menu(page, "Send").isEnabled()).toBe(true);
  await field.press("Enter");
}

test("rights, model and effort hold from the first prompt on, and a refused change is told", async () => {
  const page = await pages.open("/");
  // New conversations ask, though this agent would begin without.
  await menu(page, "Permission mode: Default").waitFor();
  await choose(page, "Permission mode", "Trusted access");
  await menu(page, "Model: large").click();
  await page.getByRole("menuitem", { name: "small" }).focus();
  // The card beside an entry is reached by keyboard, too.
  await page.keyboard.press("ArrowLeft");
  await page.getByRole("button", { name: "Reasoning effort" }).press("Enter");
  await page.getByRole("radio", { name: "High" }).press("Space");
  // One click beside the menu closes it and does what it is for.
  await page
    .getByRole("main")
    .getByRole("textbox")
    .click({ position: { x: 30, y: 20 } });
  await page.keyboard.type("show ");
  await menu(page, "Model: small").waitFor();
  // The letters typed after the click are in the field, so that one click has both closed the menu
  // and set the focus.
  expect(await page.getByRole("main").getByRole("textbox").innerText()).toBe("show ");
  await ask(page, "show options");
  // The agent repeats the options it was given: "Trusted access" arrives as bypassPermissions,
  // "High" as high, and the model with its provider in front.
  await page.getByText('{"model":"stand-in/small","mode":"bypassPermissions","effort":"high"}').waitFor();

  await menu(page, "Permission mode: Trusted access").waitFor();
  await choose(page, "Permission mode", "Default");
  await menu(page, "Permission mode: Default").waitFor();
  await ask(page, "show options");
  await page.getByText('{"model":"stand-in/small","mode":"default","effort":"high"}').waitFor();

  // In this mode the agent would refuse whatever it is told.
  const changed = page.waitForResponse("**/config-option");
  await ask(page, "set mode dontAsk");
  // The agent has changed its own mode, and the app answers with a request that sets it back to
  // the one chosen in the menu.
  expect((await changed).request().postDataJSON()).toMatchObject({ configId: "mode", value: "default" });
  await menu(page, "Permission mode: Default").waitFor();

  await page.route("**/config-option", (route) =>
    route.fulfill({
      status: 502,
      json: { error: "Not now" },
      headers: { "access-control-allow-origin": "*" },
    }),
  );
  // The refusal must show its message and leave the menu on "small", the model the agent still
  // works with.
  await choose(page, "Model", "large");
  await page.getByText("Not now").waitFor();
  await menu(page, "Model: small").waitFor();

  // The model is kept for the next conversation, the rights aren't.
  await page.getByRole("button", { name: "New", exact: true }).click();
  await menu(page, "Model: small").waitFor();
  await menu(page, "Permission mode: Default").waitFor();
  await page.context().close();
});

test("a model that has gone says why, and nothing is sent until another is chosen", async () => {
  const page = await pages.open("/");
  // The real service answers and `edit` changes the JSON on its way to the page. Its parameter is
  // typed `never` so that each caller can name the shape it expects.
  const change = (path: string, edit: (answer: never) => unknown) =>
    page.route(path, async (route) => {
      const response = await route.fetch();
      await route.fulfill({ response, json: edit((await response.json()) as never) });
    });
  await change("**/api/agents", ([agent]: [object]) => [{ ...agent, envStrategy: "pi-config" }]);
  const reasonKey = "pluginModels.reason.stopped";
  // The route reads this variable anew for each request, so a later assignment takes effect once
  // the page asks again.
  let gone = { providerId: "hosted", model: "deep", name: "Platform", pluginId: "vantrel", reasonKey };
  await change("**/api/models/effective", (models: object) => ({ ...models, staleModels: [gone] }));
  await page.evaluate(() => {
    const state = { byAgent: { "stand-in": { selectedModel: "hosted/deep" } } };
    localStorage.setItem("orvek:agent-state", JSON.stringify({ state, version: 2 }));
  });
  // The stored choice is read when the page starts, so it has to be written before this reload.
  await page.reload();
  await menu(page, "Model: deep").click();
  const entry = page.getByRole("menuitem", { name: "deep" });
  // The name and the reason are separate pieces of the entry, and textContent joins them without a
  // space.
  expect(await entry.textContent()).toBe("deepStopped");
  expect(await entry.getAttribute("aria-disabled")).toBe("true");
  await page.keyboard.press("Escape");
  await ask(page, "show options");
  await page.getByText('The current model "deep" is Stopped. Switch models before sending.').waitFor();
  // Choosing another model sends nothing by itself. The held prompt goes out with the next Enter,
  // and the agent's answer shows which model it got.
  await choose(page, "Model", "small");
  // The prompt is still there.
  await page.getByRole("main").getByRole("textbox").press("Enter");
  await page.getByText('"model":"stand-in/small"').waitFor();

  // It may also go in the middle of a conversation.
  gone = { ...gone, providerId: "stand-in", model: "small" };
  // The reload fetches the list again, in which the model of this running conversation is now the
  // one that has gone.
  await page.reload();
  await menu(page, "Model: small").waitFor();
  await ask(page, "show options");
  await page.getByText('The current model "small" is Stopped. Switch models before sending.').waitFor();
  await choose(page, "Model", "large");
  await page.getByRole("main").getByRole("textbox").press("Enter");
  await page.getByText('"model":"stand-in/large"').waitFor();
  await page.context().close();
});
