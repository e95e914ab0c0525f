/** What the settings say of models and agents is what the service keeps. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { scratchFolder, standInAgent } from "../fixtures/service.ts";
import { type StandInModel, settingsFor, startModel } from "../stand-ins/model.ts";
import { openPages, type Pages } from "./pages.ts";

let model: StandInModel;
let pages: Pages;
let page: Page;
beforeAll(async () => {
  model = await startModel();
  const home = scratchFolder();
  mkdirSync(join(home, ".orvek"));
  const models = settingsFor(model.url);
  const other = { name: "Other", baseUrl: model.url, apiKey: "key", models: ["other-large"] };
  models.providers = { ...models.providers, other: { id: "other", ...other } };
  const own = { ...standInAgent(), id: "own", name: "My agent" };
  writeFileSync(join(home, ".orvek", "settings.json"), JSON.stringify({ models, agents: [own] }));
  pages = await openPages({ home });
  page = await pages.open("/setting/model");
});
afterAll(async () => {
  // If the setup fails halfway, pages or model is still undefined; the question marks keep that
  // first error from being hidden by a second.
  await pages?.close();
  await model?.close();
});

const provider = (name: string) => page.getByRole("group", { name, exact: true });
const button = (name: string) => page.getByRole("button", { name, exact: true });
const question = () => page.getByRole("alertdialog");
const answerQuestion = (name: string) => question().getByRole("button", { name }).click();
/**
 * Asks the service itself, so a check sees what is kept and not what the page merely shows.
 */
const stored = async () => (await pages.service.call("GET", "/api/models")).body;

test("whoever is about to lose a chosen model hears of it, and can leave everything as it is", async () => {
  const before = await stored();
  await provider("Practice").getByRole("switch").click();
  // The question has to name each lost model together with the role it plays: practice-large is
  // the default, practice-small the lightweight one.
  for (const lost of ["practice-large", "Default model", "practice-small", "Lightweight model"])
    await question().getByText(lost).waitFor();
  await answerQuestion("Cancel");
  await provider("Practice").getByRole("button", { name: "Edit" }).click();
  await button("Delete").click();
  await question().getByText("Default model").waitFor();
  await answerQuestion("Cancel");
  // This takes away one model and leaves the provider, so only the lightweight role is at stake
  // and practice-large must not be named.
  await button("Remove practice-small").click();
  await button("Save").click();
  await question().getByText("Lightweight model").waitFor();
  expect(await question().getByText("practice-large").count()).toBe(0);
  await answerQuestion("Cancel");
  // Three questions have been cancelled by now, after switching off, deleting and saving, and none
  // may have changed the stored settings.
  expect(await stored()).toEqual(before);
  // Cancelling the question has left the dialog open with the model still removed, so the same
  // save can be asked for again and confirmed this time.
  await button("Save").click();
  await answerQuestion("Confirm");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // Only the role of the removed model is emptied; the default model stays as it was.
  expect(await stored()).toMatchObject({ smallModel: null, defaultModel: before.defaultModel });
});

test("a model's own settings hold until they are taken back, and a catalogue's only until they are changed", async () => {
  const openSettings = async () => {
    await provider("Practice").getByRole("button", { name: "Edit" }).focus();
    await button("Model settings").first().press("Enter");
  };
  // The dialog leaves the page only once the save is through, so stored settings are read after
  // this and not before.
  const isClosed = () => page.getByRole("dialog").waitFor({ state: "detached" });
  const limits = async () => (await stored()).providers.practice.modelOptions;
  await openSettings();
  // Shorthand is refused with a message and the dialog stays open. The same number with spaces
  // around it is accepted below and stored as 128_000.
  await page.getByLabel("Context window").fill("128k");
  await button("Save").click();
  await page.getByText("Enter a positive integer").waitFor();
  await page.getByLabel("Context window").fill(" 128000 ");
  await page.getByRole("switch", { name: "Supports reasoning" }).click();
  // Minimal is the one level missing from the list expected below, which shows that the remaining
  // ones are stored as a whole.
  await button("Remove Minimal").click();
  await button("Save").click();
  await isClosed();
  await page.getByTitle("Context window").getByText("128K").waitFor();
  expect(await limits()).toEqual({
    "practice-large": {
      contextWindow: 128_000,
      reasoning: true,
      thinkingLevels: ["off", "low", "medium", "high"],
      inputModalities: ["text"],
    },
  });
  await openSettings();
  await button("Reset to default").click();
  await isClosed();
  // Resetting removes the whole entry instead of storing the defaults, so the model can follow its
  // provider again.
  expect(await limits()).toEqual({});

  // Holds back the catalogue's reply until answer() is called. So the test can type into the form
  // first and let the reply arrive afterwards.
  let answer = () => {};
  const asked = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await page.route("**/api/models/fetch", async (route) => {
    await asked;
    const known = { contextWindow: 9000, maxOutputTokens: 900, reasoning: true, thinkingLevels: ["high"] };
    await route.fulfill({
      json: { models: [{ id: "practice-large", ...known, catalogMatch: "host" }] },
      headers: { "access-control-allow-origin": "*" },
    });
  });
  await openSettings();
  // Typed while the reply is still held back. When it comes, it fills Max output with 900 but must
  // leave this 5000 alone.
  await page.getByLabel("Context window").fill("5000");
  answer();
  const reasoning = page.getByRole("switch", { name: "Supports reasoning" });
  await page.getByText("Defaults come from the public model catalogue").waitFor();
  // While the values come from the catalogue the switch is locked; Customize unlocks it.
  expect(await reasoning.isDisabled()).toBe(true);
  expect(await page.getByLabel("Max output").inputValue()).toBe("900");
  expect(await page.getByLabel("Context window").inputValue()).toBe("5000");
  await button("Customize").click();
  await reasoning.click();
  // The click before has turned reasoning off. Going back to the catalogue brings its true back,
  // which the next check reads.
  await button("Use the catalogue's settings").click();
  expect(await reasoning.getAttribute("aria-checked")).toBe("true");
  await button("Cancel").click();
});

test("without the service nothing is said to be done", async () => {
  const open = async (path: string, text: string) => {
    // Changing only the hash keeps the loaded page, so this still works after the service has
    // stopped. The function runs in the browser, so the path is handed over as an argument.
    await page.evaluate((hash) => location.assign(hash), `#${path}`);
    await page.getByText(text).waitFor();
  };
  /** Each failure is told, and closed to make room for the next. */
  const isTold = async () => {
    await page.getByRole("alert").first().waitFor();
    await page.getByRole("alert").getByRole("button", { name: "Close" }).click();
    await page.getByRole("alert").waitFor({ state: "detached" });
  };
  // Starts from a fresh page, then visits both settings while the service still answers, so their
  // contents are loaded before it stops.
  await page.reload();
  await open("/setting/agents", "My agent");
  await open("/setting/model", "other-large");
  await pages.stopService();

  await provider("Other").getByRole("switch").click();
  await isTold();
  await provider("Other").getByRole("button", { name: "Edit" }).click();
  await button("Delete").click();
  // The failed deletion leaves the editing dialog open, and the name is typed into that same
  // dialog next.
  await answerQuestion("Confirm");
  await isTold();
  await page.getByLabel("Name").fill("Renamed");
  await button("Save").click();
  // A failed save is told inside the dialog, and the typed name must survive it so that the user
  // can try again.
  await page.getByRole("dialog").getByRole("alert").waitFor();
  expect(await page.getByLabel("Name").inputValue()).toBe("Renamed");
  await button("Cancel").click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // The switch may not keep the position it was clicked into, since the service never took the
  // change.
  expect(await provider("Other").getByRole("switch").getAttribute("aria-checked")).toBe("false");

  await open("/setting/agents", "My agent");
  await page.getByRole("switch", { name: "My agent" }).click();
  await isTold();
  expect(await page.getByRole("switch", { name: "My agent" }).getAttribute("aria-checked")).toBe("false");
  await button("My agent").press("Enter");
  await button("Save").click();
  await isTold();
  await button("Delete").click();
  await answerQuestion("Delete");
  await isTold();
  expect(await button("My agent").count()).toBe(1);
  // Messages of success would appear as a status. After all these failures none may be there,
  // neither for a save nor for an update.
  expect(
    await page
      .getByRole("status")
      .filter({ hasText: /Saved|updated/ })
      .count(),
  ).toBe(0);
});
