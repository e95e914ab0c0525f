/** A specialist from its file to its end, by the keyboard alone. */
import { afterAll, beforeAll, expect, test } from "vitest";
import { seriousFaults } from "../fixtures/accessibility.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

let pages: Pages;
beforeAll(async () => {
  pages = await openPages({ home: scratchFolder() });
});
// Runs even after a failed `beforeAll`, when there are no pages yet.
afterAll(() => pages?.close());

/**
 * Both uploads bear the same file name, so only the text inside can make one fail and the other
 * succeed.
 */
const file = (text: string) => ({ name: "reefs.md", mimeType: "text/markdown", buffer: Buffer.from(text) });
const DEFINITION =
  "---\nname: reef-counter\nmodel: haiku\ntools: Read, Grep\n---\nBegin with the word seahorse.";

test("a specialist is uploaded, read, switched off and deleted, and what fails says so", async () => {
  const page = await pages.open("/specialists");
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const chooser = page.locator("input[type=file]");
  await page.getByText("No specialists yet").waitFor();
  await chooser.setInputFiles(file("# Reefs"));
  await page.getByText("The file must begin with the specialist's name").waitFor();
  await chooser.setInputFiles(file(DEFINITION));
  await page.getByText("Local · Read, Grep").waitFor();
  expect(await seriousFaults(page, "main")).toEqual([]);

  // The locator is looked up anew at each use, so it still fits after the list is drawn again.
  const toggle = page.getByRole("switch", { name: "reef-counter" });
  const complaint = page.getByText("The background service does not answer");
  await pages.stopService();
  await toggle.press("Space");
  await complaint.first().waitFor();
  expect(await toggle.isChecked()).toBe(true);
  // The row can be opened without the service, but its definition can't be read. A deletion that
  // fails must leave the dialog open, which is why the dialog is awaited after the complaint.
  await button("reef-counter").press("Enter");
  await page.getByText("Could not read the definition").waitFor();
  await button("Delete").press("Enter");
  await expect.poll(() => complaint.count()).toBeGreaterThan(0);
  await page.getByRole("dialog").waitFor();
  await pages.restartService();
  // Clears the complaints and the dialog, so what is read next comes from the restarted service.
  await page.reload();

  await button("reef-counter").press("Enter");
  await page.getByText("Begin with the word seahorse.").waitFor();
  expect(await seriousFaults(page, "[role=dialog]")).toEqual([]);
  await button("Disable").press("Enter");
  await button("Enable").waitFor();
  // Asks the service itself, since the button could change its word without anything being saved.
  // The array must match in length too, so there is exactly one specialist.
  expect((await pages.service.call("GET", "/api/specialists")).body).toMatchObject([{ enabled: false }]);
  await button("Delete").press("Enter");
  await page.getByText("No specialists yet").waitFor();
  expect((await pages.service.call("GET", "/api/specialists")).body).toEqual([]);

  await page.getByRole("tab", { name: "Skills" }).press("Enter");
  await button("Upload skill").waitFor();
  // Changing the tab must leave the focus on the tab, or whoever uses the keyboard would have to
  // start from the top.
  await expect.poll(() => page.locator(":focus").innerText()).toBe("Skills");
});
