/** Two windows on one conversation tell the same at every moment of a turn, also when one of them is reloaded. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { scratchFolder, standInAgent } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

const folder = scratchFolder();
let pages: Pages;
let author: Page;
let reader: Page;
beforeAll(async () => {
  // Only with Pi does a prompt wait for the turn.
  pages = await openPages({ home: scratchFolder(), agents: [{ ...standInAgent(), id: "pi", name: "Pi" }] });
  const { body } = await pages.service.call("POST", "/api/conversations", {
    type: "acp",
    name: "Reefs",
    extra: { backend: "pi", workspace: folder },
  });
  author = await pages.open(`/conversation/${body.id}`);
  reader = await pages.open(`/conversation/${body.id}`);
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

test("text, a tool call, a question and four waiting prompts show in both windows, once each", async () => {
  const goOn = (step: string) => writeFileSync(join(folder, step), "");
  const waiting = (page: Page, amount: number) => page.getByRole("list", { name: `${amount} pending` });

  /** Each word stands in the prompt and, once it is said, in the answer. */
  async function bothShow(words: Record<string, number>) {
    for (const page of [author, reader])
      await expect.poll(() => count(page, Object.keys(words))).toEqual(words);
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
  await reader.reload();
  await bothShow({ Alpha: 2, Bravo: 1, Delta: 1 });

  goOn("text");
  for (const word of ["Echo", "Foxtrot", "Golf", "Hotel"]) await send(author, `say ${word}`);
  await reader.reload();
  await bothShow({ Bravo: 2, Echo: 1, Foxtrot: 1, Golf: 1, Hotel: 1 });

  const row = (word: string) => reader.getByRole("listitem").filter({ hasText: word });
  await row("Foxtrot").getByRole("button", { name: "Delete" }).click();
  await waiting(reader, 3).waitFor();
  await row("Golf").getByRole("button", { name: "Steer" }).click();
  for (const page of [author, reader]) await waiting(page, 2).waitFor();
  // Said in the middle of the turn, and not answered yet.
  await bothShow({ Echo: 1, Foxtrot: 0, Golf: 1, Hotel: 1 });

  goOn("tool");
  await bothShow({ North: 2, South: 2 });
  await author.reload();
  await bothShow({ North: 2, South: 2, Echo: 1, Golf: 2, Hotel: 1 });
  await reader.getByRole("button", { name: "South" }).click();
  await reader.getByRole("button", { name: "Submit" }).click();
  await bothShow({ North: 1 });
  goOn("answered");
  await bothShow({ Delta: 2, Echo: 2, Golf: 2, Hotel: 2 });

  // The window that streams a turn itself also shows what follows it.
  await send(author, "until next", "say India");
  await send(author, "say Juliet");
  await waiting(reader, 1).waitFor();
  goOn("next");
  await bothShow({ India: 2, Juliet: 2 });

  // The slower one of two prompts waits for the other's turn.
  await Promise.all([send(author, "say Kilo"), send(reader, "say Lima")]);
  await bothShow({ Kilo: 2, Lima: 2 });
});
