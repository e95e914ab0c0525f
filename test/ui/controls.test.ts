/*
 * Drives the gallery of controls in a real browser and checks keys, focus, closing and
 * accessibility as a user meets them. One browser page serves the whole file and is loaded anew
 * before each test, so no test inherits an open menu or a changed field. Changes that take time
 * are polled for. Where a test claims that nothing happens, it waits a fixed time instead, since
 * there is no event to wait for.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { seriousFaults } from "../fixtures/accessibility.ts";
import { openGallery } from "./gallery.ts";

let gallery: Awaited<ReturnType<typeof openGallery>>;
let page: Page;

beforeAll(async () => {
  gallery = await openGallery();
});
beforeEach(async () => {
  page = await gallery.visit();
});
// The gallery is unset if opening it failed, and the optional call keeps that first error from
// being followed by a second one.
afterAll(() => gallery?.close());

/**
 * Functions, not constants: `page` is assigned in the hook, after this line has run, and the focus
 * has to be looked up afresh at each question.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const focused = () => page.locator(":focus");

test("a page-wide key is free only while nothing else wants it", async () => {
  // The text gathers the keys that reached the page. It reads "Enter" after the first press and
  // must still do so after the menu, the field and the dialog have used Enter and Escape for
  // themselves.
  const freeKeys = () => page.getByLabel("Free keys").textContent();

  await page.keyboard.press("Enter");
  expect(await freeKeys()).toBe("Enter");

  await button("Add menu").focus();
  await page.keyboard.press("Enter"); // opens the menu
  await page.getByRole("menu").waitFor();
  await page.keyboard.press("Escape"); // closes it
  // The next Enter must find the menu gone and the focus back on its button, or it would not open
  // the menu again.
  await expect.poll(() => page.getByRole("menu").count()).toBe(0);
  await page.keyboard.press("Enter");
  await expect.poll(() => focused().textContent()).toBe("Add files or photos");
  await page.keyboard.press("Enter"); // chooses the entry
  await page.getByRole("status").getByText("Add files or photos").waitFor();
  await page.getByLabel("Project name").press("Enter");
  await page.getByLabel("Project name").press("Escape");
  await button("Dialog").click();
  await page.getByRole("dialog").waitFor();
  await page.keyboard.press("Escape"); // closes the dialog
  await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
  expect(await freeKeys()).toBe("Enter");

  await button("Success").press("Escape"); // a focused button has no use for it
  expect(await freeKeys()).toBe("Enter Escape");
});

// The triggers are wrapped in functions because the table is built before there is a page.
test.for([
  ["menu", () => button("Add menu"), "menu"],
  ["dialog", () => button("Dialog"), "dialog"],
  ["select", () => page.getByRole("combobox", { name: "Colour theme" }), "listbox"],
  ["searched list", () => button("fix/handover-offset"), "dialog"],
] as const)("closing a %s gives the focus back to what opened it", async ([, trigger, role]) => {
  await trigger().click();
  await page.getByRole(role).first().waitFor();
  await page.keyboard.press("Escape");
  await expect.poll(() => page.getByRole(role).count()).toBe(0);
  // Compared inside the browser, by identity, so another element with the same text would not
  // pass.
  await expect.poll(() => trigger().evaluate((element) => element === document.activeElement)).toBe(true);
});

test("a field that a menu entry brings up keeps the focus when the menu is gone", async () => {
  await button("More actions").click();
  await page.getByRole("menuitem", { name: "Rename" }).click();
  await expect.poll(() => page.getByRole("menu").count()).toBe(0);
  // Typed to wherever the focus is, without naming the field: the text arrives there just if the
  // closing menu did not take the focus back to its button.
  await page.keyboard.type("New name");
  expect(await page.getByLabel("New name").inputValue()).toBe("New name");
});

test("a question over a dialog closes alone", async () => {
  await button("Dialog").click();
  await button("Discard").click();
  await page.getByRole("alertdialog", { name: "Discard?" }).waitFor();
  await page.keyboard.press("Escape");
  await expect.poll(() => page.getByRole("alertdialog").count()).toBe(0);
  // One Escape closes the upper layer. The dialog below stays, and the focus returns to the button
  // in it that asked the question.
  await page.getByRole("dialog", { name: "Add provider" }).waitFor();
  await expect.poll(() => focused().textContent()).toBe("Discard");
});

test("a disabled entry can be reached, says why, does nothing and leaves the menu open", async () => {
  await button("Add menu").press("Enter");
  const entry = page.getByRole("menuitem", { name: "Literature review" });
  // Opening by key puts the focus on an entry at once, and three steps down from there reach the
  // disabled one.
  for (let step = 0; step < 3; step++) await page.keyboard.press("ArrowDown");
  await expect.poll(() => focused().textContent()).toBe("Literature review");
  await page.getByText("The current agent has not loaded this skill").waitFor();
  await page.keyboard.press("Enter");
  // `force` skips Playwright's own checks, which would otherwise wait for the entry to become
  // enabled until the test times out.
  await entry.click({ force: true });
  await page.waitForTimeout(300); // longer than a menu takes to close
  expect(await entry.isVisible()).toBe(true);
});

test("a toast over a dialog can be read, clicked and closed without closing the dialog", async () => {
  await button("Dialog").click();
  // `last()` takes the match that comes last in the document, as the name "Save" may occur more
  // than once.
  await button("Save").last().click();
  const toast = page.getByRole("alert").filter({ hasText: "Failed to save" });
  await toast.getByText("The service did not answer.").click(); // fails when anything lies above it
  await toast.getByRole("button", { name: "Close" }).click();
  await expect.poll(() => toast.count()).toBe(0);
  expect(await page.getByRole("dialog", { name: "Add provider" }).isVisible()).toBe(true);
});

test("a dialog at work cannot be closed", async () => {
  await button("Dialog").click();
  await button("Save").last().click();
  // Both usual ways out are tried right after the save has begun: Escape, then a click near the
  // corner of the window.
  await page.keyboard.press("Escape");
  await page.mouse.click(5, 5);
  await page.waitForTimeout(300); // longer than a dialog takes to close
  expect(await page.getByRole("dialog", { name: "Add provider" }).isVisible()).toBe(true);
});

test("a menu opens on its current entry, and the card beside an entry can be used", async () => {
  await button("Model: reason-large").click();
  await page.getByRole("menuitem", { name: "model-15" }).click();
  // The choice has changed the button's own name, so the menu is opened again under the new one.
  await button("Model: model-15").click();
  await expect.poll(() => focused().textContent()).toBe("model-15");

  // A locator looks nothing up until it is used, so it can be set up before the hover that brings
  // the card.
  const effort = page.locator("[data-menu-details]").getByRole("radio", { name: "low" });
  await page.getByRole("menuitem", { name: "model-14" }).hover();
  await effort.click();
  await expect.poll(() => effort.isChecked()).toBe(true);
  await page.keyboard.press("Escape"); // back to the entry
  await expect.poll(() => focused().textContent()).toBe("model-14");
  await page.keyboard.press("ArrowLeft"); // and into the card by key
  await expect.poll(() => focused().getAttribute("role")).toBe("radio");
});

test("a text that is cut shows itself whole while the pointer rests on it, and no other does", async () => {
  const cut = page.getByText("Bleaching forecast from buoy data");
  // The pointer rests first on a text that fits. If that one opened a tooltip, or the cut text
  // showed itself unasked, the wait would bring it to light.
  await page.getByText("Short", { exact: true }).last().hover();
  await page.waitForTimeout(800); // longer than a tooltip takes to open
  expect(await cut.count()).toBe(1);
  await cut.hover();
  // The tooltip repeats the text, so the count goes from 1 to 2.
  await expect.poll(() => cut.count()).toBe(2);
});

test("a card opens on a click anywhere but on its switch", async () => {
  const opened = page.getByText("Time series opened");
  await page.getByRole("switch", { name: "Enable Time series" }).click();
  await expect.poll(() => page.getByRole("switch", { name: "Enable Time series" }).isChecked()).toBe(false);
  // The switch has changed by now, so a click that also went through to the card would have opened
  // it.
  expect(await opened.count()).toBe(0);
  await page.getByRole("paragraph").filter({ hasText: "Time series" }).click();
  await opened.waitFor();
});

test("chips are taken out without opening the list", async () => {
  await button("Remove reason-large").click();
  await expect.poll(() => button("Remove reason-large").count()).toBe(0);
  expect(await page.getByRole("listbox").count()).toBe(0);
  // The neighbouring chip is still there: one click takes out one chip.
  expect(await button("Remove reason-mini").count()).toBe(1);
});

/**
 * Names of the buttons that are pressed in turn below, so that what they bring up is measured too.
 */
const OPENED = ["Add menu", "Dialog", "fix/handover-offset", "Search", "Error"];

test.for(["light", "dark"])("the %s theme has no serious accessibility fault", async (theme) => {
  // Assigned to the shared variable, because `button` reads it; the load from the hook is replaced
  // by one with the theme in its query.
  page = await gallery.visit(`?theme=${theme}`);
  const faults = await seriousFaults(page, "main");
  for (const name of OPENED) {
    await button(name).click();
    await page.waitForTimeout(300); // colours are measured after the fade-in
    faults.push(...(await seriousFaults(page, "[data-floating], [role=alert]")));
    await page.keyboard.press("Escape");
    // The next layer is opened after this one has gone, so that neither covers the other.
    await expect.poll(() => page.locator("[data-floating]").count()).toBe(0);
  }
  // Compared once at the end, so a single run shows the faults of the page and of what was opened.
  expect(faults).toEqual([]);
});
