/*
 * Drives the plug-in page and the composer's menu against a real service, with one command-line
 * program that is missing at first. A scratch folder on the service's PATH stands for the user's
 * machine: writing a file there installs the program. The tests share this folder and the service,
 * so a later one finds what an earlier one has left. Each opens a window of its own and closes it
 * at its end.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { seriousFaults } from "../fixtures/accessibility.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

const programs = scratchFolder();
let pages: Pages;
beforeAll(async () => {
  // The folder is added behind the usual PATH, so the service still finds its other programs.
  pages = await openPages({ home: scratchFolder(), env: { PATH: `${process.env.PATH}:${programs}` } });
});
afterAll(() => pages?.close());

test("a plug-in is set up, switched on and removed with the keyboard alone", async () => {
  const page = await pages.open("/plugins");
  // Focuses the control and then sends a real key, so a control that reacts only to the pointer
  // would fail here.
  const press = async (role: "button" | "switch", name: string | RegExp, key = "Enter") => {
    await page.getByRole(role, { name, exact: true }).focus();
    await page.keyboard.press(key);
  };
  await press("button", "ToolUniverse");
  const dialog = page.getByRole("dialog", { name: "ToolUniverse" });
  await press("button", "Downloaded");
  await page.getByText("CLI still not detected").waitFor();
  expect(await seriousFaults(page, "[role=dialog]")).toEqual([]);

  // The file mode makes it executable. An empty shell script is enough for the program to be
  // found, and the next press of Downloaded looks again.
  writeFileSync(join(programs, "tooluniverse"), "#!/bin/sh\n", { mode: 0o755 });
  await press("button", "Downloaded");
  await press("button", "Install");
  await dialog.getByText("CLI and Skill and MCP installed").waitFor();
  expect(await page.getByText("CLI still not detected").count()).toBe(0);
  await press("switch", /installed/, "Space");
  await page.keyboard.press("Escape");
  await dialog.waitFor({ state: "hidden" });
  // Closing the dialog has to return the focus to the card that opened it, or a keyboard user
  // would start over at the top. It may come a moment after the dialog has gone, so it is polled.
  await expect.poll(() => page.locator(":focus").getAttribute("aria-label")).toBe("ToolUniverse");
  expect(await page.getByRole("switch", { name: "ToolUniverse" }).isChecked()).toBe(true);

  await press("button", "ToolUniverse");
  await press("button", "Remove");
  await press("button", "Cancel");
  await expect.poll(() => page.getByRole("switch", { name: "ToolUniverse" }).isChecked()).toBe(false);
  await page.context().close();
});

test("a switch that fails says why and shows what is true", async () => {
  // Written here as well, so that this test also works when it runs alone.
  writeFileSync(join(programs, "tooluniverse"), "#!/bin/sh\n", { mode: 0o755 });
  // The host does this before it starts the service.
  const lookForProgram = () => pages.service.call("POST", "/api/plugins/tooluniverse/redetect");
  await lookForProgram();
  const page = await pages.open("/plugins");
  const toggle = page.getByRole("switch", { name: "ToolUniverse" });
  await toggle.waitFor();
  await pages.stopService();
  await toggle.click();
  await page.getByRole("alert").getByText("The background service does not answer").waitFor();
  // The click could not be carried out, so the switch falls back to off, and no message of success
  // may show.
  expect(await toggle.isChecked()).toBe(false);
  expect(await page.getByText("Takes effect on your next session").count()).toBe(0);
  await pages.restartService();
  // The restarted service is a new process, so it is told to look for the program again before the
  // switch is tried.
  await lookForProgram();
  await toggle.click();
  await page.getByText("Takes effect on your next session").waitFor();
  expect(await toggle.isChecked()).toBe(true);
  await page.context().close();
});

test("the menu of the composer switches plug-ins, and stays open for the next", async () => {
  const page = await pages.open("/");
  await page.getByRole("button", { name: "Add", exact: true }).click();
  await page.getByRole("menuitem", { name: "Platform integrations" }).click();
  const toggle = page.getByRole("menuitemcheckbox", { name: "ToolUniverse" });
  await toggle.waitFor();
  // Depends on what the tests before have left, so the checks ask only for the opposite of this
  // state.
  const wasOn = await toggle.isChecked();
  await toggle.click();
  await expect.poll(() => toggle.isChecked()).toBe(!wasOn);
  // This entry lies in the same menu, so it can be clicked only if the menu has stayed open after
  // the switch.
  await page.getByRole("menuitem", { name: "Add integrations" }).click();
  await expect.poll(() => page.getByRole("switch", { name: "ToolUniverse" }).isChecked()).toBe(!wasOn);
  await page.context().close();
});
