/** The user's own agents, from the settings to their answers. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { AGENT_SCRIPT } from "../fixtures/bundled-programs.ts";
import { scratchFolder, standInAgent } from "../fixtures/service.ts";
import { settingsFor } from "../stand-ins/model.ts";
import { openPages, type Pages } from "./pages.ts";

/**
 * Both tests use one page and one service, so the second begins wherever the first has left them.
 */
let pages: Pages;
let page: Page;
beforeAll(async () => {
  const home = scratchFolder();
  mkdirSync(join(home, ".orvek"));
  const models = settingsFor("http://127.0.0.1:9");
  // Has to be in place before the service starts, so that it finds these models from the
  // beginning.
  writeFileSync(join(home, ".orvek", "settings.json"), JSON.stringify({ models }));
  pages = await openPages({
    home,
    agents: [standInAgent(), { ...standInAgent(), id: "claude-code", name: "Claude Code" }],
  });
  page = await pages.open("/setting/agents");
});
// If the start has failed there are no pages, and the question mark keeps a second error from
// covering the first.
afterAll(() => pages?.close());

/**
 * Without `exact` a name would also match every button that merely contains it.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * Reads the switch once, without waiting for a change. Where something has to start first, the
 * tests poll it.
 */
const isOn = (name: string) => page.getByRole("switch", { name }).getAttribute("aria-checked");

test("one that is added and switched on answers the next prompt, and what it said outlives it", async () => {
  await button("Add agent").click();
  // With nothing filled in the form must stay open and say what is missing; the test goes on in
  // the same dialog.
  await button("Save").click();
  await page.getByText("Name is required").waitFor();
  await page.getByLabel("Name").fill(" My agent ");
  // Wrong on purpose: saving must accept it, and only switching the agent on may find out.
  await page.getByLabel("Command").fill("no-such-program");
  await page.getByRole("group", { name: "Arguments" }).getByRole("button").click();
  // Typed blindly into the field that the click has just added and focused. In the pair further
  // down, Tab leads from the variable's name to its value.
  await page.keyboard.type(AGENT_SCRIPT);
  await page.getByRole("group", { name: "Environment variables" }).getByRole("button").click();
  await page.keyboard.type("GREETING");
  await page.keyboard.press("Tab");
  await page.keyboard.type("Hello from afar");
  await button("Save").click();
  await page.getByRole("dialog").waitFor({ state: "detached" });

  await page.getByRole("switch", { name: "My agent" }).click();
  await page.getByText('there is no program "no-such-program"').waitFor();
  // A failed start must leave the former agent in charge, or nobody would answer any more.
  expect(await isOn("Stand-in")).toBe("true");
  await button("My agent").press("Enter");
  await page.getByLabel("Command").fill(process.execPath);
  await button("Save").click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.getByRole("switch", { name: "My agent" }).click();
  await expect.poll(() => isOn("My agent")).toBe("true");
  // Somebody has to answer.
  await page.getByRole("switch", { name: "My agent" }).click();
  // The second click on the agent that is on changes nothing. The other one is off because only
  // one of the two answers at a time.
  expect([await isOn("My agent"), await isOn("Stand-in")]).toEqual(["true", "false"]);

  await button("Back to chat").click();
  // The answer is the value typed into the form, so it proves that the user's own agent replied,
  // with its environment variables.
  await page.getByRole("main").getByRole("textbox").fill("show env GREETING");
  await page.keyboard.press("Enter");
  await page.getByText("Hello from afar").waitFor();
  // Kept so that the conversation can be found again once its agent is deleted.
  const conversation = page.url();

  await page.evaluate(() => location.assign("#/setting/agents"));
  await button("My agent").press("Enter");
  await button("Delete").click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Delete" }).click();
  await page.getByText("No custom agents yet").waitFor();
  // With the chosen agent gone, the choice falls back to one that is still there.
  await expect.poll(() => isOn("Stand-in")).toBe("true");
  await page.goto(conversation);
  // The addresses differ only after the "#", so going there doesn't load the page again. The
  // reload makes it forget what it holds and fetch the old answer from the service.
  await page.reload();
  await page.getByText("Hello from afar").waitFor();
  await page.getByRole("main").getByRole("textbox").fill("say More");
  await page.keyboard.press("Enter");
  await page.getByText("This agent no longer exists.").first().waitFor();
});

test("Claude Code works with the models chosen for it, role by role", async () => {
  // Asks the service and not the page, so it shows what was really saved.
  const chosen = async () => (await pages.service.call("GET", "/api/models")).body.anthropicModel;
  const openSettings = async () => {
    await page.getByRole("main").getByRole("button", { name: "More actions" }).click();
    await page.getByRole("menuitem", { name: "Model settings" }).click();
  };
  const choose = async (field: string, option: string) => {
    await page.getByRole("combobox", { name: field }).click();
    await page.getByRole("option", { name: option }).click();
    // Until the list has gone it takes the next click.
    await page.getByRole("listbox").waitFor({ state: "hidden" });
  };
  const save = async () => {
    await button("Save").click();
    await page.getByRole("dialog").waitFor({ state: "detached" });
  };
  // The page is still on the conversation of the test before; only the part after the "#" is
  // exchanged.
  await page.goto(page.url().replace(/#.*/, "#/setting/agents"));
  await page.getByText("Built-in agents").waitFor();
  await openSettings();
  // As long as the default model is followed there is nothing to choose here; picking a provider
  // is what opens the field.
  expect(await page.getByRole("combobox", { name: "Main model" }).isDisabled()).toBe(true);
  await choose("Provider", "Practice");
  await choose("Haiku model", "practice-small");
  // Chosen and then taken back, to see that "None" removes the role again. The saved models must
  // have no entry for it.
  await choose("Opus model", "practice-small");
  await choose("Opus model", "None");
  await save();
  // The main model was never picked in this test: it was filled in when the provider was chosen.
  expect(await chosen()).toEqual({
    providerId: "practice",
    model: "practice-large",
    haiku: "practice-small",
  });
  await page.getByText("Practice · practice-large").waitFor();
  await openSettings();
  await choose("Provider", "Follow default model");
  await save();
  // Following the default again clears the whole choice, with the Haiku model too, instead of
  // keeping remains of it.
  expect(await chosen()).toBe(null);
});
