/** Whatever a plug-in can add to the pages shows where it belongs. */
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { fillHome, type GivenEntry } from "../fixtures/filled-home.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

let pages: Pages;
let page: Page;
beforeAll(async () => {
  const home = scratchFolder();
  // One finished tool call, given both as fields of the entry and as its raw form. The plug-in
  // draws this call in the second test.
  const call = { toolCallId: "c1", title: "reefs_measure", status: "completed" };
  const turn: GivenEntry[] = [
    { type: "user", content: "How long is it?" },
    { type: "tool_call", ...call, raw: call },
  ];
  // The conversation has to lie in the home folder before the service starts on it.
  await fillHome(home, { chats: [{ name: "reefs", turns: [turn] }] });
  // A path to other plug-in screens makes openPages build the pages anew, so this setup takes
  // longer than one with the finished pages.
  pages = await openPages({ home, pluginScreens: join(import.meta.dirname, "well-filled-plugin.tsx") });
  page = await pages.open("/");
});
afterAll(() => pages?.close());

test("the navigation leads to its pages, and these back into the prompt", async () => {
  // Given as a string, because the function exists only in the page and TypeScript knows nothing
  // of it here. It is polled, since the plug-in may report its opening a little later.
  await expect.poll(() => page.evaluate("eventsOfPlugin()")).toEqual(["open"]);
  await page.getByRole("button", { name: "Reef map" }).click();
  await page.getByText("Page with its provider").waitFor();
  await page.getByRole("heading", { name: "Reef map" }).waitFor();
  await page.getByRole("button", { name: "More", exact: true }).click();
  await page.getByRole("menuitem", { name: "Reef list" }).click();
  await page.getByRole("heading", { name: "Reef list" }).waitFor();
  // The empty part between the two slashes is dropped: main/north//7 reaches the plug-in's page as
  // north/7.
  await page.evaluate(() => location.assign("#/apps/filled/main/north//7"));
  await page.getByText("Page north/7 with its provider").waitFor();
  await page.getByRole("button", { name: "Ask about it" }).click();
  await expect.poll(() => page.getByRole("textbox").innerText()).toContain("North reef");
  // A path under the plug-in that it has not declared must end in a message and not in an empty
  // page.
  await page.evaluate(() => location.assign("#/apps/filled/nothing"));
  await page.getByText("Unknown app entry").waitFor();
});

test("it has a place in both composers, and draws the calls of its tools as it wants", async () => {
  // The same slot is drawn twice, once without a conversation and once with the name of the open
  // one.
  await page.evaluate(() => location.assign("#/"));
  await page.getByText("Slot of the composer for no conversation").waitFor();
  await page.evaluate(() => location.assign("#/conversation/reefs"));
  await page.getByText("Slot of the composer for reefs").waitFor();
  await page.getByRole("button", { name: "Label of the call" }).click();
  await page.getByRole("button", { name: "Body of the call" }).click();
  // It has asked that in a conversation of its own.
  await page.getByRole("article").getByText("The south is longer", { exact: true }).waitFor();
  // The question of the old conversation has to vanish, which proves that the page has moved on to
  // the new one.
  await page.getByText("How long is it?").waitFor({ state: "detached" });
});
