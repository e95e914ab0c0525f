/*
 * Drives the sidebar in a browser against a running service whose home was filled beforehand. The
 * tests share that service and home and change them by deleting, moving and adding, so a later
 * test must not count on what an earlier one took away. Each test opens its own page into the
 * shared variable `page`, which the small helpers read when they are called; they work only after
 * that assignment. The context is closed after each test, and the service after the last.
 */
import { mkdirSync, renameSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { fillHome } from "../fixtures/filled-home.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

const home = scratchFolder();
let pages: Pages;
let page: Page;

beforeAll(async () => {
  // The home is filled before the service starts on it.
  await fillHome(home, {
    projects: [
      { name: "reef", conversations: ["Buoys", "Tides", "Depths"] },
      { name: "archive", conversations: Array.from({ length: 12 }, (_, number) => `Box ${number + 1}`) },
      { name: "thesis" },
    ],
    chats: [{ name: "Plan the trip", answer: "Take a tent and a quokka." }, "Soil", "Preprints"],
  });
  pages = await openPages({ home });
  const provider = { name: "p", baseUrl: "http://127.0.0.1:1", apiKey: "k", models: ["m"] };
  await pages.service.call("POST", "/api/models/providers", provider);
});
afterEach(() => page?.context().close());
afterAll(() => pages?.close());

const button = (name: string) => page.getByRole("button", { name, exact: true });
const prompt = () => page.getByRole("textbox", { name: "Enter your research question..." });
/**
 * Finds the whole row by the button that bears exactly this name, to reach the other things in it.
 */
const row = (name: string) => page.locator("[data-index]", { has: button(name) });
const conversationsOfArchive = () => page.getByRole("button", { name: /^Box/ }).count();
/**
 * Tells the focused element by its label, or by its text if the label is missing or empty.
 */
const focused = () =>
  page.evaluate(() => {
    const { ariaLabel, textContent } = document.activeElement as HTMLElement;
    return ariaLabel || textContent;
  });

test.each(["at once", "after a look"])(
  "a word from an old answer and Enter, %s, open the conversation",
  async (when) => {
    page = await pages.open();
    await page.keyboard.press("Control+k");
    // The list shown before anything is typed contains Buoys, so its disappearance later proves
    // that the search has answered.
    await page.getByRole("option", { name: "Buoys" }).waitFor();
    await page.keyboard.type("quokka");
    if (when === "after a look") {
      await page.getByRole("option", { name: "Buoys" }).waitFor({ state: "detached" });
      await page.getByRole("option", { name: "Plan the trip", selected: true }).waitFor();
    }
    // In the case "at once" the old list may still be showing. Enter must go by the word typed,
    // not open an entry from that list.
    await page.keyboard.press("Enter");
    await page.getByText("Take a tent").waitFor();
    await expect.poll(focused).toBe("Enter your research question...");
  },
);

test("the keyboard alone opens, renames and deletes, and is never lost", async () => {
  page = await pages.open();
  // Checks the focus after each key, so a step that loses it fails right there and not several
  // keys later.
  const press = async (key: string, next: string) => {
    await page.keyboard.press(key);
    await expect.poll(focused).toBe(next);
  };
  await button("New project").focus();
  await press("Tab", "reef");
  await page.keyboard.press("ArrowRight");
  // The arrow opened the project; its rows must have arrived before the next arrow can step onto
  // them.
  await button("Depths").waitFor();
  await press("ArrowDown", "Buoys");
  await press("ArrowDown", "Tides");
  await press("Tab", "More actions");
  await press("Enter", "Rename");
  // The menu item and the field that replaces it have the same label, so the expected name does
  // not change.
  await press("Enter", "Rename"); // the field
  await page.keyboard.type("High water");
  await press("Enter", "High water");
  await press("Tab", "More actions");
  await press("Enter", "Rename");
  await press("ArrowDown", "Delete");
  // The question begins on the harmless button, so a second Enter deletes nothing.
  await press("Enter", "Cancel");
  // Calling it off returns the focus to the button that opened the menu.
  await press("Escape", "More actions");
  await press("Enter", "Rename");
  await press("ArrowDown", "Delete");
  await press("Enter", "Cancel");
  await press("Tab", "Delete");
  // The focused row is gone after the deletion, so the focus passes to the one that followed it.
  await press("Enter", "Depths");
  expect(await button("High water").count()).toBe(0);
  // Home and End go to the first and the last control of the sidebar, across projects and chats.
  await press("Home", "Collapse");
  await press("End", "Preprints");
});

test("a project shows five conversations at a time, and is still open after a restart", async () => {
  page = await pages.open();
  await button("archive").click();
  // Twelve conversations come as 5, 10 and 12, with a click after each of the first two counts.
  // After the third there is nothing left to load.
  for (const count of [5, 10, 12]) {
    await expect.poll(conversationsOfArchive).toBe(count);
    if (count < 12) await button("Load more").click();
  }
  expect(await button("Load more").count()).toBe(0);
  // Closing and opening again returns to the first five.
  await button("archive").click();
  await button("archive").click();
  await expect.poll(conversationsOfArchive).toBe(5);
  // The open state outlives the reload.
  await page.reload();
  await expect.poll(conversationsOfArchive).toBe(5);
});

test("a conversation that starts to work changes its own row and no other", async () => {
  page = await pages.open();
  // The rows must be there before the watching starts, or their arrival would count as a change.
  await button("Soil").waitFor();
  await page.evaluate(() => {
    const changed = new Set<string | null>();
    Object.assign(globalThis, { changed });
    // Traces each change to its row and keeps the label of the row's first button. A text node
    // can't be searched from, so its parent is taken. A change outside the rows is kept as null,
    // so the expected list with Soil alone rules that out too.
    new MutationObserver((changes) => {
      for (const { target } of changes) {
        const element = target instanceof Element ? target : target.parentElement;
        changed.add(element?.closest("[data-index]")?.querySelector("button")?.ariaLabel ?? null);
      }
    }).observe(document.querySelector("aside") as Element, {
      subtree: true,
      childList: true,
      attributes: true,
      characterData: true,
    });
  });
  // Not awaited, because a turn with "silence" stays open until it is cancelled below. The empty
  // catch keeps a rejected call from failing the test on its own.
  const turn = pages.service
    .call("POST", "/api/conversations/Soil/messages", { content: "silence" })
    .catch(() => {});
  await page.getByRole("status", { name: "Conversation running" }).waitFor();
  expect(await page.evaluate(() => [...(globalThis as unknown as { changed: string[] }).changed])).toEqual([
    "Soil",
  ]);
  await pages.service.call("POST", "/api/conversations/Soil/cancel");
  // Waits for the turn to be over, so that it does not run on into the next test.
  await turn;
});

test("a failed start leaves the prompt in the box, also for those who have gone elsewhere", async () => {
  page = await pages.open();
  let answer: (() => void) | undefined;
  await page.route("**/api/conversations", async (route) => {
    if (route.request().method() !== "POST") return route.fallback();
    // Holds the request until the test calls `answer`, and then breaks it off. That leaves time to
    // go elsewhere while the start is still pending.
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    await route.abort();
  });
  const failure = page.getByRole("alert").getByText("Failed to create the conversation");
  for (const leave of [false, true]) {
    await prompt().fill("A long and precious thought");
    await page.keyboard.press("Enter");
    // `answer` is set once the request has arrived, so from here on it is certain to be held.
    await expect.poll(() => answer).toBeDefined();
    if (leave) {
      await button("Preprints").click();
      await page.getByRole("heading", { name: "Preprints" }).waitFor();
    }
    answer?.();
    // Emptied so that the second round waits for its own request and does not take the old
    // function for it.
    answer = undefined;
    await failure.waitFor();
    // Back from the other conversation, the box for a new one must hold the prompt again.
    if (leave) await button("New").click();
    await expect.poll(() => prompt().innerText()).toBe("A long and precious thought");
  }
});

test("one folder makes one project, and a project finds its folder again", async () => {
  page = await pages.open();
  const [thesis, moved, notes] = ["thesis", "thesis-2", "notes"].map((name) => join(home, name)) as [
    string,
    string,
    string,
  ];
  // Settles which folder the next choice gives, so it comes before the click.
  pages.chooseFolder(thesis);
  await button("New project").click();
  await page.getByText("A project already exists for this folder").waitFor();

  mkdirSync(notes);
  pages.chooseFolder(notes);
  await button("New project").click();
  await page.getByText("Project created").waitFor();
  await page.getByRole("main").getByRole("button", { name: "notes" }).waitFor();

  // Moves the folder behind the program's back; after the reload the page must notice.
  renameSync(thesis, moved);
  await page.reload();
  const warning = row("thesis").getByRole("img", { name: `Folder not found: ${thesis}` });
  await warning.waitFor();
  pages.chooseFolder(moved);
  // The project is still found as "thesis", although its folder is now called "thesis-2".
  await row("thesis").getByRole("button", { name: "More actions" }).click();
  await page.getByRole("menuitem", { name: "Choose folder…" }).click();
  await warning.waitFor({ state: "detached" });
});

test("while the service is away the sidebar keeps what it shows, says so once, and catches up", async () => {
  page = await pages.open();
  await button("reef").click();
  await button("Buoys").waitFor();
  // Takes the visible text of the whole list, so a single row lost or added shows in the
  // comparison.
  const shown = () => page.getByRole("navigation", { name: "Projects" }).innerText();
  const before = await shown();
  const notice = page.getByText("Connection lost, reconnecting…");

  await pages.stopService();
  await notice.waitFor();
  await page.evaluate(() => dispatchEvent(new Event("visibilitychange"))); // asks for everything again
  // Leaves time for repeated attempts to fail, since each of them might add another notice or
  // empty the list.
  await page.waitForTimeout(10_000);
  expect(await shown()).toBe(before);
  expect(await notice.count()).toBe(1);
  // The one notice must be enough, without alerts from the requests that failed.
  expect(await page.getByRole("alert").count()).toBe(0);

  // Written while the service is stopped, so no event tells of it. The page has to fetch its list
  // again after reconnecting, for the test does not reload it.
  await fillHome(home, { chats: ["Came meanwhile"] });
  await pages.restartService();
  await button("Came meanwhile").waitFor();
  expect(await notice.count()).toBe(0);
});
