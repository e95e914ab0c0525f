/*
 * Fills a home with one long and one short conversation, then leaves the long one and returns
 * while its answers are still being taken off the screen. The clicks and the watching happen
 * inside the browser, because a round trip to the test could miss that moment. The test passes
 * once the very first answer is in the document again.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, test } from "vitest";
import { fillHome, type GivenEntry } from "../fixtures/filled-home.ts";
import { openPages, type Pages } from "./pages.ts";

const TURNS = 200;

const home = mkdtempSync(join(tmpdir(), "home-"));
let pages: Pages;
beforeAll(async () => {
  const turns = Array.from({ length: TURNS }, (_, number): GivenEntry[] => [
    { type: "user", content: `Count site ${number}`, status: "sent" },
    { type: "assistant", content: `Site ${number} is counted.`, status: "completed", isFinal: true },
  ]);
  await fillHome(home, { chats: [{ name: "Long", turns }, { name: "Short" }] });
  pages = await openPages({ home });
});
// The pages are closed before their home is deleted from under them.
afterAll(async () => {
  await pages.close();
  rmSync(home, { recursive: true, force: true });
});

test("whoever comes back to a long conversation while it is being left finds all of it", async () => {
  const page = await pages.open("/conversation/Long");
  const first = page.getByText("Site 0 is counted.");
  await first.waitFor({ state: "attached" });
  await page.evaluate(async () => {
    const click = (name: string) =>
      [...document.querySelectorAll("button")].find(({ textContent }) => textContent === name)?.click();
    const halfGone = new Promise<void>((resolve) => {
      const observer = new MutationObserver(() => {
        const answers = document.querySelectorAll("article");
        // Half gone means that the first answer has left while at least two others remain. The
        // promise then continues as a microtask, so the click on Long follows before the browser
        // turns to its next task.
        if (answers.length < 2 || answers[0]?.textContent?.includes("Site 0 ")) return;
        observer.disconnect();
        resolve();
      });
      observer.observe(document.body, { childList: true, subtree: true });
    });
    click("Short");
    await halfGone;
    click("Long");
  });
  await first.waitFor({ state: "attached" });
});
