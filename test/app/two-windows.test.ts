/** Two windows on one conversation tell the same at every moment of a turn, also when one of them is reloaded. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { scratchFolder, standInAgent } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

let pages: Pages;
beforeAll(async () => {
  // Only with Pi does a prompt wait for the turn.
  pages = await openPages({ home: scratchFolder(), agents: [{ ...standInAgent(), id: "pi", name: "Pi" }] });
});
afterAll(() => pages?.close());

async function send(page: Page, ...script: string[]): Promise<void> {
  await page.getByRole("textbox", { name: "Enter your research question..." }).fill(script.join("\n"));
  await page.keyboard.press("Enter");
}

/** How often each of the words can be seen. */
const count = (page: Page, words: string[]) =>
  page.getByRole("main").evaluate((main, words) => {
    // biome-ignore lint/performance/useDomNodeTextContent: what is hidden doesn't count
    const text = (main as HTMLElement).innerText;
    return Object.fromEntries(words.map((word) => [word, text.split(word).length - 1]));
  }, words);

test.each([
  { reloaded: "the window that has sent the prompt", isAuthor: true },
  { reloaded: "the other window", isAuthor: false },
])("$reloaded is reloaded", async ({ isAuthor }) => {
  const folder = scratchFolder();
  const { body } = await pages.service.call("POST", "/api/conversations", {
    type: "acp",
    name: "Reefs",
    extra: { backend: "pi", workspace: folder },
  });
  const author = await pages.open(`/conversation/${body.id}`);
  const reader = await pages.open(`/conversation/${body.id}`);
  const goOn = (step: string) => writeFileSync(join(folder, step), "");

  /** Each word stands in the prompt and, once it is said, in the answer. */
  async function bothShow(words: Record<string, number>) {
    const look = async () => {
      for (const page of [author, reader])
        await expect.poll(() => count(page, Object.keys(words))).toEqual(words);
    };
    await look();
    await (isAuthor ? author : reader).reload();
    await look();
  }

  await send(
    author,
    "say Alpha",
    "until text",
    "run until [ -e tool ]; do sleep 0.05; done; echo Bravo",
    "ask Which? / North / South",
    "until answered",
    "say Delta",
  );
  await bothShow({ Alpha: 2, Bravo: 1, Delta: 1 });
  goOn("text");
  for (const word of ["Echo", "Foxtrot", "Golf", "Hotel"]) await send(author, `say ${word}`);
  await bothShow({ Bravo: 2, Echo: 1, Foxtrot: 1, Golf: 1, Hotel: 1 });
  goOn("tool");
  const waiting = reader.getByRole("list", { name: "4 pending" }).getByRole("listitem");
  await waiting.filter({ hasText: "Foxtrot" }).getByRole("button", { name: "Delete" }).click();
  await reader.getByRole("list", { name: "3 pending" }).waitFor();
  await bothShow({ North: 2, Echo: 1, Foxtrot: 0, Golf: 1, Hotel: 1 });

  await reader.getByRole("button", { name: "South" }).click();
  await reader.getByRole("button", { name: "Submit" }).click();
  const next = author.getByRole("listitem").filter({ hasText: "Golf" });
  await next.getByRole("button", { name: "Steer" }).click();
  // Said, but not answered yet.
  for (const page of [author, reader]) await page.getByRole("list", { name: "2 pending" }).waitFor();
  await bothShow({ North: 1, Delta: 1, Echo: 1, Golf: 1, Hotel: 1 });
  goOn("answered");
  await bothShow({ Delta: 2, Echo: 2, Golf: 2, Hotel: 2 });
  for (const page of [author, reader]) await page.context().close();
});
