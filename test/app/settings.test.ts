/** The general settings in the built program, where the desktop keeps its own part of them. */
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { startProgram } from "../e2e/program.ts";
import { givenDisplay } from "../fixtures/display.ts";
import { scratchFolder, standInAgent } from "../fixtures/service.ts";

givenDisplay();

test("what the user sets holds after a restart, from the first frame on", async () => {
  const home = scratchFolder();
  const first = await startProgram({ home, agent: standInAgent() });
  // Registered right after the start, so the program also ends when a later step fails.
  onTestFinished(first.end);
  const { page } = first;
  await page.getByRole("button", { name: "Settings", exact: true }).click();
  await choose(page, "Color theme", "Green");
  await page.getByRole("button", { name: "Dark" }).click();
  await page.getByRole("switch", { name: "Notify when a task finishes" }).click();
  await page.getByRole("switch", { name: "GPU hardware acceleration" }).click();
  // Puts off the restart, so that the remaining settings can still be made in this run.
  await page.getByRole("alertdialog", { name: "Restart required" }).getByText("Later").click();
  // The language comes last, since the steps before it find their controls by the English labels.
  await choose(page, "Language", "中文");
  await page.getByRole("heading", { name: "通用" }).waitFor();
  await first.close();

  // Gets the same home, so what it shows must have been kept from the first run.
  const second = await startProgram({ home });
  onTestFinished(second.end);
  await second.page.addInitScript(() => {
    // Notes the theme at the first paint, then stops watching so that a later paint can't replace
    // a wrong start with a right end. The reload is needed because the script runs only in pages
    // loaded after it was added.
    new PerformanceObserver((_entries, observer) => {
      const { className, dataset } = document.documentElement;
      Object.assign(globalThis, { firstFrame: [className, dataset.colorTheme] });
      observer.disconnect();
    }).observe({ type: "paint" });
  });
  await second.page.reload();
  await second.page.getByRole("button", { name: "设置", exact: true }).click();
  expect(await second.page.evaluate("firstFrame")).toEqual(["dark", "green"]);
  // The middle switch was never touched and must still be on, which shows that the other two were
  // turned off one by one.
  for (const [name, on] of [
    ["GPU 硬件加速", "false"],
    ["需要批准时通知", "true"],
    ["任务结束时通知", "false"],
  ] as const) {
    const state = () => second.page.getByRole("switch", { name }).getAttribute("aria-checked");
    await expect.poll(state, { message: name }).toBe(on);
  }
});

async function choose(page: Page, setting: string, value: string): Promise<void> {
  await page.getByRole("combobox", { name: setting }).click();
  await page.getByRole("option", { name: value }).click();
}
