/** A skill from its package to the prompt that runs it. */
import { afterAll, beforeAll, expect, test } from "vitest";
import { seriousFaults } from "../fixtures/accessibility.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { zipFile } from "../fixtures/zip-file.ts";
import { openPages, type Pages } from "./pages.ts";

let pages: Pages;
beforeAll(async () => {
  pages = await openPages({ home: scratchFolder() });
});
afterAll(() => pages?.close());

const HEAD = "---\nname: reef-count\ndescription: Counts reefs\nversion: 1.2\n---\n";
const skillPackage = (name: string) => ({
  name: "reef.skill",
  mimeType: "application/zip",
  buffer: zipFile([{ name, content: HEAD }]),
});

test("a skill is uploaded, run, switched off and uninstalled, and what fails says so", async () => {
  const page = await pages.open("/skills");
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const dialog = page.getByRole("dialog");
  await page.getByText("No skills yet").waitFor();
  await button("Upload skill").press("Enter");
  expect(await seriousFaults(page, "[role=dialog]")).toEqual([]);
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
  await page.reload();
  await page.evaluate(() => location.assign("#/skills"));

  const toggle = page.getByRole("switch", { name: "reef-count" });
  await toggle.waitFor();
  expect(await seriousFaults(page, "main")).toEqual([]);
  await pages.stopService();
  await toggle.press("Space");
  await page.getByText("The background service does not answer").first().waitFor();
  expect(await toggle.isChecked()).toBe(true);
  await pages.restartService();
  await toggle.press("Space");
  await expect.poll(() => toggle.isChecked()).toBe(false);
  await button("reef-count").press("Enter");
  expect(await button("Run skill").getAttribute("aria-disabled")).toBe("true");
  await button("Uninstall").press("Enter");
  await page.getByText("No skills yet").waitFor();
});
