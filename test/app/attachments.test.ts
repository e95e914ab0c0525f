/** What gets into a prompt beside typed letters, and that nothing of it is lost. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { scratchFolder } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

const home = scratchFolder();
let pages: Pages;
beforeAll(async () => {
  pages = await openPages({ home });
  const provider = { name: "p", baseUrl: "http://127.0.0.1:1", apiKey: "k", models: ["m"] };
  await pages.service.call("POST", "/api/models/providers", provider);
});
afterAll(() => pages?.close());

/**
 * The order decides the way in: the first name goes through the file dialog, the second is dropped
 * and the third is pasted.
 */
const NAMES = ["reef.PNG", "notes.md", "table.csv"];
const field = (page: Page) => page.getByRole("main").getByRole("textbox");
const send = (page: Page) => page.getByRole("button", { name: "Send", exact: true });
const written = async (page: Page) => (await field(page).innerText()).trim();
const isAttached = (page: Page, name: string) =>
  page.locator("[data-state]").getByText(name, { exact: true }).isVisible();

/** Puts files on the prompt as a hand does: from the dialog, by dropping, and by pasting. */
async function attach(page: Page): Promise<void> {
  const [chosen, ...others] = NAMES.map((name) => ({
    name,
    mimeType: "text/plain",
    buffer: Buffer.from(`In ${name}`),
  }));
  if (chosen) await page.getByRole("main").locator("input[type=file]").setInputFiles(chosen);
  for (const [index, event] of ["drop", "paste"].entries()) {
    // A DataTransfer can't be sent from the test to the page as plain data. It is therefore built
    // in the page and kept there behind a handle, which the dispatch below passes on.
    const transfer = await page.evaluateHandle(
      ([name = "", text = ""]) => {
        const data = new DataTransfer();
        data.items.add(new File([text], name));
        // An unwanted file travels with each wanted one, so refusing it must not cost its
        // neighbour.
        data.items.add(new File(["MZ"], "setup.exe"));
        return data;
      },
      [others[index]?.name, String(others[index]?.buffer)],
    );
    await field(page).evaluate(
      (element, [event, data]) => {
        // The event has to bubble to reach listeners above the field, and has to be cancelable for
        // them to hold back the browser's own drop or paste.
        const init = { bubbles: true, cancelable: true };
        element.dispatchEvent(
          event === "drop"
            ? new DragEvent(event, { ...init, dataTransfer: data })
            : new ClipboardEvent(event, { ...init, clipboardData: data }),
        );
      },
      [event, transfer] as const,
    );
  }
  // Once the wanted files show, their transfers have been dealt with, so the check for the
  // unwanted one doesn't come too early.
  for (const name of NAMES) await page.locator("[data-state]").getByText(name).waitFor();
  expect(await isAttached(page, "setup.exe")).toBe(false);
}

test.each(["a new conversation", "one that goes on"])(
  "in %s nothing is lost when the second of three files fails",
  async (place) => {
    const page = await pages.open();
    if (place !== "a new conversation") {
      await field(page).fill("say Hello");
      await send(page).click();
      await page.getByText("Hello", { exact: true }).waitFor();
    }
    await field(page).fill("show prompt");
    await attach(page);
    let uploads = 0;
    await page.route("**/api/fs/upload*", (route) => {
      uploads += 1;
      // Just the second request fails. The count goes on, so the uploads of the next attempt start
      // at three and pass.
      return uploads === 2 ? route.abort() : route.continue();
    });
    await send(page).click();
    await expect.poll(() => uploads).toBe(2);
    await expect.poll(() => written(page)).toBe("show prompt");
    // The first file is still attached although its upload went through, so a second click on Send
    // has the whole prompt again.
    for (const name of NAMES) expect(await isAttached(page, name)).toBe(true);

    await send(page).click();
    const prompt = await page.getByRole("article").getByText('"uri"').last().innerText();
    // The agent shows the prompt it was given. Names are compared up to the stem, so what follows
    // it in the stored file's name doesn't matter.
    for (const name of ["reef", "notes", "table"]) expect(prompt).toContain(`/${name}`);
    expect(await written(page)).toBe("");
    expect(await isAttached(page, "notes.md")).toBe(false);
    await page.context().close();
  },
);

test("a half-written prompt with its chips and files survives a look at another page", async () => {
  const page = await pages.open();
  await field(page).click();
  await page.keyboard.type("/rev");
  await page.getByRole("option", { name: "review" }).waitFor();
  // The line break takes the offered command. It then reads "review" in the field, without its
  // slash, but reaches the agent as "/review".
  await page.keyboard.type("\nthese");
  await attach(page);
  // Changing the hash leaves the document loaded, so the composer goes and comes back without a
  // reload.
  await page.evaluate(() => location.assign("#/setting/general"));
  await page.getByRole("heading", { name: "General" }).waitFor();
  await page.goBack();
  await expect.poll(() => written(page)).toMatch(/^review\s+these$/);
  for (const name of NAMES) expect(await isAttached(page, name)).toBe(true);
  // Typing goes on without a click, so focus and caret must be back at the end of the text.
  await page.keyboard.type(" two");
  await send(page).click();
  await page.getByText("You said: /review these two").waitFor();
  await page.context().close();
});

test("a plug-in's button speaks to the agent, or waits in the field while it works", async () => {
  const page = await pages.open();
  const click = (prompt: string) =>
    page.evaluate((detail) => dispatchEvent(new CustomEvent("orvek-widget-send-prompt", { detail })), {
      prompt,
    });
  await field(page).fill("say Hello");
  await send(page).click();
  await page.getByText("Hello", { exact: true }).waitFor();
  // The agent has to be idle before the first click, whose prompt is to be sent at once. "silence"
  // then keeps it busy for the second, which must land in front of the words already in the field.
  await send(page).waitFor();
  await click("silence");
  await page.getByRole("button", { name: "Stop" }).waitFor();
  await field(page).fill("and then this");
  await click("Compare the two");
  await expect.poll(() => written(page)).toMatch(/^Compare the two\s+and then this$/);
  await page.context().close();
});
