/** The page of tool servers, with real ones behind it. */
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { seriousFaults } from "../fixtures/accessibility.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

/**
 * A real server from the installed packages. It is a script, so the form is given the running Node
 * as the command and this path as the first argument.
 */
const EVERYTHING = join(
  import.meta.dirname,
  "../../node_modules/@modelcontextprotocol/server-everything/dist/index.js",
);

let pages: Pages;
/**
 * One page serves all three tests, and they build on each other: the second changes the server
 * that the first added, and the third expects the list that the second left empty.
 */
let page: Page;
beforeAll(async () => {
  pages = await openPages({ home: scratchFolder() });
  page = await pages.open("/setting/mcp");
});
afterAll(() => pages?.close());

/**
 * These are functions because `page` is only assigned in `beforeAll`, after this line has run.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const dialog = () => page.getByRole("dialog");
const closed = () => dialog().waitFor({ state: "detached" });
/**
 * The service answers with an object of servers by key; only its values are compared.
 */
const servers = async () => Object.values((await pages.service.call("GET", "/api/mcp")).body.servers);

test("a server is added with the keyboard alone, and its tools appear by themselves", async () => {
  await button("Add server").press("Enter");
  // Sends the empty form from wherever the focus is. The name is then typed without choosing a
  // field, so the focus has to be in it.
  await page.keyboard.press("Enter");
  await page.getByText("Name is required").waitFor();
  await page.keyboard.type("Practice");
  await page.keyboard.press("Tab");
  // The address is missing now, though there is a command.
  await page.getByLabel("Command", { exact: false }).first().fill(process.execPath);
  await page.getByRole("tab", { name: "Local command" }).focus();
  // The arrows go from the local command past one tab to the next, and Enter chooses it. The way
  // back below must find the command still filled in, since it is expected among what was saved.
  for (const key of ["ArrowRight", "ArrowRight", "Enter"]) await page.keyboard.press(key);
  await button("Save").press("Enter");
  await page.getByText("URL is required").waitFor();
  await page.getByRole("tab", { name: "SSE" }).focus();
  for (const key of ["ArrowLeft", "ArrowLeft", "Enter"]) await page.keyboard.press(key);
  // Each new row must take the focus, as the typing names no field. Of the three arguments two are
  // saved: the empty one is dropped and " stdio " loses its spaces.
  for (const argument of [EVERYTHING, "", " stdio "]) {
    await dialog()
      .getByRole("group", { name: "Arguments" })
      .getByRole("button", { name: "Add row" })
      .press("Enter");
    await page.keyboard.type(argument);
  }
  expect(await seriousFaults(page, "[role=dialog]")).toEqual([]);
  await page.keyboard.press("Enter");
  await closed();
  await page.getByRole("img", { name: "Connected" }).nth(1).waitFor();
  // Focus alone has to show what the tool takes; nothing is pressed.
  await button("echo").focus();
  await page.getByText('"properties"').waitFor();
  expect(await servers()).toMatchObject([
    { name: "Practice", command: process.execPath, args: [EVERYTHING, "stdio"], enabled: true },
  ]);
  expect(await seriousFaults(page, "main")).toEqual([]);
});

test("a change that fails says so, keeps what was typed, and can be made again", async () => {
  const toggle = page.getByRole("switch", { name: "Practice" });
  await button("Practice").press("Enter");
  await page.getByLabel("Name").fill("Renamed");
  await pages.stopService();
  await button("Save").click();
  const complaint = page.getByText("The background service does not answer");
  await complaint.first().waitFor();
  expect(await page.getByLabel("Name").inputValue()).toBe("Renamed");
  // Gives up the new name, so the switch is still found as "Practice" afterwards.
  await page.keyboard.press("Escape");
  await closed();
  await toggle.click();
  await expect.poll(() => complaint.count()).toBeGreaterThan(0);
  expect(await toggle.isChecked()).toBe(true);
  await pages.restartService();

  await toggle.click();
  await expect.poll(() => toggle.isChecked()).toBe(false);
  await button("Practice").press("Enter");
  // The server is switched off by now, yet saving it still tries the command: it stays disabled
  // and its last check has failed.
  await page.getByLabel("Command", { exact: false }).first().fill("no-such-program");
  await button("Save").click();
  await page.getByText('Practice could not be started: there is no program "no-such-program".').waitFor();
  expect(await servers()).toMatchObject([{ enabled: false, lastCheck: { status: "failed" } }]);

  await button("Practice").press("Enter");
  await button("Delete").click();
  // The question has a Delete of its own, so the button is looked for inside the `alertdialog`.
  await page.getByRole("alertdialog").getByRole("button", { name: "Delete" }).click();
  await page.getByText("No custom servers yet").waitFor();
});

test("a list that can't be had is not taken for an empty one", async () => {
  await page.evaluate(() => location.assign("#/setting/general"));
  // Loading another screen anew leaves the page without a list in memory that it could show
  // instead of asking.
  await page.reload();
  await page.getByText("Appearance").waitFor();
  await pages.stopService();
  // Put in place before the screen is opened, so the waits between its attempts can be run through
  // by hand.
  await page.clock.install();
  await page.evaluate(() => location.assign("#/setting/mcp"));
  const retry = button("Retry");
  // Each poll moves the page's clock on by a second, until the attempts are used up and Retry
  // appears.
  const hasGivenUp = async () => {
    // The page itself tries some times before.
    await page.clock.runFor(1000);
    return (await retry.count()) > 0;
  };
  await expect.poll(hasGivenUp).toBe(true);
  expect(await page.getByText("No custom servers yet").count()).toBe(0);
  await pages.restartService();
  await retry.press("Enter");
  await page.getByText("No custom servers yet").waitFor();
});
