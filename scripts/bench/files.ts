/*
 * Times how the page opens a folder of many files, and compares the script time of an answer with
 * and without tabs beside it. The files are written before the program starts, and a conversation
 * made through the service's API puts the page in their folder. The same measurement runs before
 * and after the tabs are opened, and its earlier result sets the limit for the later one.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { DesktopBridge } from "#bridge/desktop.ts";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { prompt, turnEnd } from "../../test/e2e/conversation.ts";
import { startProgram } from "../../test/e2e/program.ts";
import { standInAgent } from "../../test/fixtures/service.ts";
import { type Figure, medianOf } from "./figure.ts";
import { scriptSeconds, timeToShow, watchWork } from "./page-work.ts";

const FILES = 10_000;
const PIECES = 300;
const ROUNDS = 3;
/** Two rounds of the same differ by so much. */
const NOISE = 1.15;
const PATIENCE_MS = 180_000;

/** A folder full of files, and what an answer costs while eight tabs stand beside it. */
export async function files(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), "home-"));
  const folder = join(home, "reefs");
  mkdirSync(join(folder, "samples"), { recursive: true });
  for (let number = 0; number < FILES; number++) writeFileSync(join(folder, "samples", `${number}.csv`), "");
  for (let number = 0; number < 7; number++) writeFileSync(join(folder, `notes-${number}.md`), "# Notes");
  const program = await startProgram({ home, agent: standInAgent() });
  const { page } = program;
  page.setDefaultTimeout(PATIENCE_MS);
  try {
    await openConversation(page, folder);
    const session = await watchWork(page);
    // Median script time for one of the 300 pieces: 0.6 s more script than before the prompt make
    // 2 ms a piece.
    const piece = () =>
      medianOf(ROUNDS, async () => {
        const before = await scriptSeconds(session);
        await prompt(page).fill(`clock ${PIECES}`);
        await page.getByRole("button", { name: "Send" }).click();
        // Shows that the answer has begun; otherwise the quiet before it might pass for the end of
        // the turn.
        await page.getByRole("button", { name: "Stop" }).waitFor();
        await turnEnd(page);
        return (((await scriptSeconds(session)) - before) * 1000) / PIECES;
      });
    // The result is dropped: what the first answers set off just once, such as compiling,
    // shouldn't count in the comparison.
    await piece();
    const alone = await piece();

    await page.getByRole("button", { name: "reefs", exact: true }).hover();
    await page.getByRole("navigation", { name: "Projects" }).getByRole("button", { name: "Files" }).click();
    const samples = page.getByRole("treeitem", { name: "samples" });
    await samples.waitFor();
    const opened = await timeToShow(page, "[role=treeitem][aria-level='2']", () => samples.click());
    await samples.click();
    // These seven notes and the browser tab below make the eight tabs.
    for (let number = 0; number < 7; number++)
      await page.getByRole("treeitem", { name: `notes-${number}.md` }).click();
    await page.getByRole("button", { name: "New tab" }).click();
    await page.getByRole("menuitem", { name: "Browser" }).click();
    // Brings a note to the front, so that the browser tab opened last isn't the one on show.
    await page.getByRole("tab", { name: "notes-6.md" }).click();
    const besideTabs = await piece();
    return [
      { what: "A folder of 10,000 files opens", measured: opened, limit: 150, unit: "ms" },
      {
        what: "Script for a piece of an answer beside eight tabs",
        measured: besideTabs,
        limit: alone * NOISE,
        unit: "ms",
      },
    ];
  } finally {
    await program.end();
    rmSync(home, { recursive: true, force: true });
  }
}

async function openConversation(page: Page, folder: string): Promise<void> {
  // Runs in the page, where the bridge is, and takes the address once the server is ready.
  const baseUrl = await page.evaluate(async () => {
    const { desktop } = globalThis as unknown as { desktop: DesktopBridge };
    await desktop.whenServerReady();
    return desktop.apiBase;
  });
  const api = createAcpApiClient({ baseUrl });
  const { id: workspaceId } = await api.createWorkspace({ name: "reefs", path: folder });
  const { id } = await api.createConversation({
    backend: "stand-in",
    cwd: folder,
    workspaceId,
    mcpServers: [],
    name: "Samples",
  });
  await page.evaluate((hash) => location.assign(hash), `#/conversation/${id}`);
  // A new hash alone doesn't load the page again; the reload makes it start over at the new
  // conversation.
  await page.reload();
  await prompt(page).waitFor();
}
