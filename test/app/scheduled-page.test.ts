/** The page of scheduled tasks, in both languages and by the keys alone, with the real service behind it. */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { texts } from "#plugins/cron/screens/texts.ts";
import type { CronJob } from "#service-api/crons.ts";
import { seriousFaults } from "../fixtures/accessibility.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

let pages: Pages;
// One service and one home serve the whole file, so whatever a test leaves behind would be seen by
// the next.
beforeAll(async () => {
  pages = await openPages({ home: scratchFolder() });
});
// `pages` is still undefined if opening failed, and the hook must not hide that failure behind its
// own.
afterAll(() => pages?.close());
// The tests expect a list that holds their own job alone, so the jobs are removed through the
// service, even after a test that failed halfway. The constants used here stand further down,
// which works because hooks run after the module has been evaluated.
afterEach(async () => {
  for (const { id } of await jobs()) await pages.service.call("DELETE", `${CRONS}/${id}`);
});

const CRONS = "/api/plugins/cron";
const jobs = async () => (await pages.service.call("GET", CRONS)).body as CronJob[];
/**
 * Goes straight to the service, for tests that begin with a job already there.
 */
const addJob = async (name: string, expr: string) => {
  const trigger = { type: "cron", expr, tz: "UTC" };
  const job = { name, prompt: "silence", agentId: "stand-in", trigger };
  return (await pages.service.call("POST", CRONS, job)).body as CronJob;
};

test.each([
  ["en-US", texts.en],
  ["zh-CN", texts.cn],
])("in %s a task is described, run, edited, paused and deleted", async (locale, words) => {
  // The browser's zone differs from UTC, so a job that took the wrong zone is noticed below.
  const page = await pages.open("/", { locale, timezoneId: "Asia/Shanghai" });
  const { press, choose, row } = keysOf(page, words.action.more);
  const prompt = page.getByRole("main").getByRole("textbox");
  await prompt.fill("Which reefs recover?");
  await press(words.title);
  await page.getByText(words.empty).waitFor();
  // The unsent question must not follow the user into the field on this page.
  expect(await prompt.innerText()).not.toContain("reefs");
  expect(await seriousFaults(page, "main")).toEqual([]);
  const task = { name: "Reefs", prompt: "silence", cron_expr: "30 9 * * 1,3" };
  // Has the agent call the tool with these arguments. They name no time zone, yet the job must
  // carry that of the browser.
  await prompt.fill(`tool orvek-cron cron_create ${JSON.stringify(task)}`);
  await page.keyboard.press("Enter");
  // The job appears some time after Enter, so the service is asked repeatedly.
  await expect.poll(jobs).toMatchObject([{ name: "Reefs", trigger: { tz: "Asia/Shanghai" } }]);
  await press(words.title);
  await row("Reefs").getByText("09:30:00").waitFor();

  await choose("Reefs", words.action.runNow);
  await page.getByText(`${words.delivery.fired}silence`).waitFor();
  await press(words.title);
  // A run with the prompt "silence" goes on until it is cancelled, which leaves time to open the
  // editor meanwhile.
  await row("Reefs").getByText(words.status.running).waitFor();

  await choose("Reefs", words.action.edit);
  // Puts the caret behind "Reefs", so that the typing adds to the name and does not split it.
  await page.getByLabel(words.edit.name).press("End");
  await page.keyboard.type(" and fish");
  // Meanwhile the list is fetched again.
  const [job] = await jobs();
  // Ending the run changes the status in the row behind the open dialog. What was typed must
  // survive that refresh.
  await pages.service.call("POST", `/api/conversations/${job?.lastRun?.conversationId}/cancel`);
  await row("Reefs").getByText(words.status.active).waitFor();
  expect(await page.getByLabel(words.edit.name).inputValue()).toBe("Reefs and fish");
  expect(await seriousFaults(page, "[role=dialog]")).toEqual([]);
  await page.getByRole("combobox", { name: words.schedule.repeat }).press("Enter");
  await page.getByRole("option", { name: words.schedule.freq.monthly }).press("Enter");
  await page.getByRole("button", { name: words.schedule.day }).press("Enter");
  // Two steps to the right and Enter choose day 3, the third field of the expression below.
  for (const key of ["ArrowRight", "ArrowRight", "Enter"]) await page.keyboard.press(key);
  await press(words.edit.save);
  await row("Reefs and fish").waitFor();
  // 09:30 and the zone stay, while the weekdays 1 and 3 give way to the day of the month.
  expect(await jobs()).toMatchObject([{ trigger: { expr: "30 9 3 * *", tz: "Asia/Shanghai" } }]);

  // A paused job leaves the list as it is filtered at first, so the page looks empty until the
  // filter asks for paused ones.
  await press(words.action.pause);
  await page.getByText(words.empty).waitFor();
  await page.getByRole("combobox", { name: words.filter.label }).press("Enter");
  await page.getByRole("option", { name: words.filter.paused }).press("Enter");
  await row("Reefs and fish").getByText("—").waitFor();
  await choose("Reefs and fish", words.action.delete);
  // The menu item and this button bear the same word, so the button is sought inside the question.
  await page.getByRole("alertdialog").getByRole("button", { name: words.action.delete }).press("Enter");
  await page.getByText(words.empty).waitFor();
  expect(await jobs()).toEqual([]);
});

test("an expression that the editor can't show stays as it is, and no day is not every day", async () => {
  await addJob("Quarters", "*/15 * * * *");
  const page = await pages.open("/apps/cron/main");
  const { press, choose, row } = keysOf(page, "More actions");
  await choose("Quarters", "Edit");
  const repeat = page.getByRole("combobox", { name: "Repeat" });
  // With no choice that fits, the box shows the expression itself.
  expect(await repeat.innerText()).toBe("*/15 * * * *");
  // Changes the name alone; saving must send the expression back untouched.
  await page.getByLabel("Name").fill("Four an hour");
  await press("Save");
  await row("Four an hour").waitFor();
  expect(await jobs()).toMatchObject([{ name: "Four an hour", trigger: { expr: "*/15 * * * *" } }]);
  await choose("Four an hour", "Edit");
  await repeat.press("Enter");
  await page.getByRole("option", { name: "Weekly" }).press("Enter");
  // Switching to weekly leaves no weekday chosen, and that must block saving instead of passing
  // for every day.
  expect(await page.getByRole("button", { name: "Save" }).isDisabled()).toBe(true);
  await page.keyboard.press("Escape");
});

test("while the service is away nothing is told as done, and afterwards all is as it was left", async () => {
  await addJob("Nightly", "0 3 * * *");
  const page = await pages.open("/apps/cron/main");
  const { choose, row } = keysOf(page, "More actions");
  await row("Nightly").waitFor();
  await pages.stopService();
  const pause = row("Nightly").getByRole("button", { name: "Pause" });
  // Waiting on a locator fails when several elements match, hence the first one.
  const notice = page.getByText("The background service does not answer").first();
  await pause.press("Enter");
  await notice.waitFor();
  // The failed pause must not show in the row as if it had worked.
  await row("Nightly").getByText("Active").waitFor();
  await choose("Nightly", "Edit");
  await page.getByLabel("Name").fill("Every night");
  // This save fails too. The dialog has to stay open with the new name, so that the same button
  // works once the service is back.
  await page.getByRole("button", { name: "Save" }).press("Enter");
  await pages.restartService();
  await expect.poll(() => page.getByLabel("Name").inputValue()).toBe("Every night");
  await page.getByRole("button", { name: "Save" }).press("Enter");
  await row("Every night").waitFor();
  await row("Every night").getByRole("button", { name: "Pause" }).press("Enter");
  // Leaving the list is the sign that this time the pause was accepted.
  await row("Every night").waitFor({ state: "detached" });
});

/** What a user reaches with the keys. */
function keysOf(page: Page, more: string) {
  // By its element, since a dialog hides it from the roles.
  const row = (name: string) =>
    page.locator("main li").filter({ has: page.getByText(name, { exact: true }) });
  // `more` is the label of the row's menu button, passed in because it depends on the page's
  // language.
  return {
    row,
    // Focuses the button and sends Enter without a click, so a control that reacts to the pointer
    // alone fails here.
    press: (name: string) => page.getByRole("button", { name, exact: true }).press("Enter"),
    async choose(name: string, action: string) {
      await row(name).getByRole("button", { name: more }).press("Enter");
      await page.getByRole("menuitem", { name: action }).press("Enter");
    },
  };
}
