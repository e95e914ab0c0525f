/** What a user does in the window, by the names that a screen reader hears. */
import type { Page } from "playwright-core";
import type { DesktopBridge } from "#bridge/desktop.ts";
import { pickInFileDialog } from "../fixtures/keyboard.ts";

export const prompt = (page: Page) => page.getByRole("textbox", { name: "Enter your research question..." });
export const permission = (page: Page) => page.getByRole("region", { name: "Permission required" });

/** An agent starts before it answers or asks, and the program itself gives it a minute. */
export const AGENT_PATIENCE_MS = 60_000;

export async function send(page: Page, text: string): Promise<void> {
  await prompt(page).fill(text);
  await page.getByRole("button", { name: "Send" }).click();
  await page.getByRole("button", { name: "Stop" }).or(permission(page)).first().waitFor();
}

export async function answerPermission(page: Page, answer: "Allow" | "Reject"): Promise<void> {
  const button = permission(page).getByRole("button", { name: answer, exact: true });
  await button.click({ timeout: AGENT_PATIENCE_MS });
}

/** The turn is over once the prompt's button sends again. */
export async function turnEnd(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Send" }).waitFor({ timeout: AGENT_PATIENCE_MS });
}

/** Makes a project without the desktop's dialog, for those who don't test that. */
export async function openProject(page: Page, path: string): Promise<void> {
  const name = path.split("/").at(-1) ?? path;
  await page.evaluate(
    async (project) => {
      const { desktop } = globalThis as unknown as { desktop: DesktopBridge };
      await desktop.whenServerReady();
      const body = JSON.stringify(project);
      const headers = { "content-type": "application/json" };
      await fetch(`${desktop.apiBase}/api/workspaces`, { method: "POST", headers, body });
    },
    { name, path },
  );
  await page.reload();
  await page.getByRole("button", { name: "No project" }).click();
  await page.getByRole("option", { name }).click();
}

export async function chooseFolder(page: Page, path: string): Promise<void> {
  await page.getByRole("button", { name: "No project" }).click();
  await page.getByRole("button", { name: "Add project" }).click();
  await pickInFileDialog(path);
  await page
    .getByRole("main")
    .getByRole("button", { name: path.split("/").at(-1), exact: true })
    .waitFor();
}

export async function chooseAgent(page: Page, name: string): Promise<void> {
  const picker = page
    .getByRole("main")
    .getByRole("button", { name: /(OpenCode|Claude Code|Codex|Pi|Stand-in)$/ });
  if ((await picker.textContent())?.trim() === name) return;
  await picker.click();
  await page.getByRole("menuitemradio", { name }).or(page.getByRole("menuitem", { name })).click();
}
