/** A skill from its package to the prompt that runs it. */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { seriousFaults } from "../fixtures/accessibility.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { startSkillMarket } from "../fixtures/skill-market.ts";
import { zipFile } from "../fixtures/zip-file.ts";
import { openPages, type Pages } from "./pages.ts";

/**
 * Both tests use the name `button` for the same kind of exact lookup, but only the first one works
 * on these shared pages; the market test opens a set of its own.
 */
let pages: Pages;
beforeAll(async () => {
  pages = await openPages({ home: scratchFolder() });
});
// The question mark matters when `beforeAll` throws: the hook still runs then, with nothing
// assigned to close.
afterAll(() => pages?.close());

const HEAD = "---\nname: reef-count\ndescription: Counts reefs\nversion: 1.2\n---\n";
/**
 * The package holds one entry, so the entry's path alone decides whether the skill lies at the
 * root.
 */
const skillFile = (name: string) => zipFile([{ name, content: HEAD }]);
const skillPackage = (name: string) => ({
  name: "reef.skill",
  mimeType: "application/zip",
  buffer: skillFile(name),
});

test("a skill is uploaded, run, switched off and uninstalled, and what fails says so", async () => {
  const page = await pages.open("/skills");
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const dialog = page.getByRole("dialog");
  await page.getByText("No skills yet").waitFor();
  await button("Upload skill").press("Enter");
  expect(await seriousFaults(page, "[role=dialog]")).toEqual([]);
  // Here SKILL.md lies one folder deep, so the package is refused. The dialog must stay open with
  // the chosen file's name, because the second package is put into that same dialog.
  await dialog.locator("input[type=file]").setInputFiles(skillPackage("reef/SKILL.md"));
  await button("Confirm").press("Enter");
  await page.getByText("The package needs a SKILL.md at its root").waitFor();
  await dialog.getByText("reef.skill").waitFor();
  await dialog.locator("input[type=file]").setInputFiles(skillPackage("SKILL.md"));
  await button("Confirm").press("Enter");
  await dialog.waitFor({ state: "detached" });

  await button("reef-count").press("Enter");
  await button("Run skill").press("Enter");
  const prompt = page.getByRole("main").getByRole("textbox");
  await expect.poll(() => prompt.innerText()).toContain("reef-count");
  // The reload drops what the page held in memory, so the list that follows can't come from there.
  // Changing the hash afterwards moves to another screen without loading the document again.
  await page.reload();
  await page.evaluate(() => location.assign("#/skills"));

  const toggle = page.getByRole("switch", { name: "reef-count" });
  await toggle.waitFor();
  expect(await seriousFaults(page, "main")).toEqual([]);
  // With the service gone the change can't be saved, so the switch must still be on after the
  // complaint. The same key press has to work once the service is back.
  await pages.stopService();
  await toggle.press("Space");
  await page.getByText("The background service does not answer").first().waitFor();
  expect(await toggle.isChecked()).toBe(true);
  await pages.restartService();
  await toggle.press("Space");
  // `isChecked` looks only once, and the answer of the service takes a while, hence the poll.
  await expect.poll(() => toggle.isChecked()).toBe(false);
  await button("reef-count").press("Enter");
  expect(await button("Run skill").getAttribute("aria-disabled")).toBe("true");
  await button("Uninstall").press("Enter");
  await page.getByText("No skills yet").waitFor();
});

test("a skill is found in the market, installed and run", async () => {
  const market = await startSkillMarket();
  const withMarket = await openPages({ home: scratchFolder(), env: { ORVEK_SKILL_MARKET_URL: market.url } });
  // Registered at once, so both are closed even when a later step fails. The pages go first, while
  // the market they read from is still there.
  onTestFinished(async () => {
    await withMarket.close();
    market.close();
  });
  const page = await withMarket.open("/skills");
  await page.getByText("Failed to load skill market").waitFor();
  const sea = { id: "sea", en: "Sea", zh: "海洋" };
  // Nothing was offered before this, and the page reported a failure; the offer shows only after
  // the reload. No skill carries the tag `empty`, so the tabs are All and Sea, and `bake` without
  // tags is found under All alone.
  market.offer(
    [
      { id: "reef-count", content: skillFile("SKILL.md"), tags: ["sea"] },
      { id: "bake", description: { en: "Bakes bread", zh: "烤面包" } },
    ],
    [sea, { id: "empty", en: "Nothing", zh: "无" }],
  );
  await page.reload();
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await button("bake").waitFor();
  expect(await page.getByRole("tabpanel").getByRole("tab").allInnerTexts()).toEqual(["All", "Sea"]);
  await page.getByRole("tab", { name: "Sea" }).press("Enter");
  await button("bake").waitFor({ state: "detached" });
  expect(await seriousFaults(page, "main")).toEqual([]);
  // The search leaves nothing of the chosen category, and gives it back.
  const search = page.getByPlaceholder("Search skills");
  // The word is found in the description "Bakes bread" whatever its case, and although Sea is
  // still chosen.
  await search.fill("BREAD");
  await button("bake").waitFor();
  await search.fill("");
  await button("bake").waitFor({ state: "detached" });
  // With `bake` out of the list again, the skill to install is `reef-count`. Playwright refuses to
  // press a button when a name fits several.
  await button("Install skill").press("Enter");
  await page.getByRole("tab", { name: "Installed 1" }).waitFor();
  await button("Run skill").press("Enter");
  await expect.poll(() => page.getByRole("main").getByRole("textbox").innerText()).toContain("reef-count");
});
