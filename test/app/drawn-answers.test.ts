/** Formulas and diagrams, drawn by libraries that a page loads only for them. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { fillHome } from "../fixtures/filled-home.ts";
import { openPages, type Pages } from "./pages.ts";

const ANSWER = `It grows by $N_0 e^{rt}$, not by $\\frac{a}{$ or $5 and $6.

$$\\frac{1}{2}$$ (3)

\`\`\`mermaid
graph LR
  A[Fetch] --> B[Plot]
\`\`\`

\`\`\`mermaid
graph LR
  A[<img src=x onerror="document.title = 'taken over'"> --> ((
\`\`\`
`;

const home = mkdtempSync(join(tmpdir(), "home-"));
let pages: Pages;
beforeAll(async () => {
  await fillHome(home, { chats: [{ name: "drawn", answer: ANSWER }] });
  pages = await openPages({ home });
});
afterAll(async () => {
  await pages.close();
  rmSync(home, { recursive: true, force: true });
});

test("an answer's formulas and diagrams are drawn, and what is broken in them shows as text", async () => {
  const page = await pages.open("/conversation/drawn");
  const answer = page.getByRole("article");
  await answer.locator(".katex-display").waitFor();
  await answer.locator("svg", { hasText: "Fetch" }).waitFor();
  await answer.getByText("A[<img src=x onerror=").waitFor();
  expect(await answer.locator(".katex").count()).toBe(2);
  expect(await answer.innerText()).toContain("\\frac{a}{ or $5 and $6.");
  expect(await answer.innerText()).toContain("(3)");
  expect(await answer.locator("img").count()).toBe(0);
  expect(await page.title()).not.toBe("taken over");
  // The typesetter's letters lie beside its style sheet.
  const fonts = await page.evaluate(async () => {
    await document.fonts.ready;
    return [...document.fonts].filter((font) => font.family.includes("KaTeX")).map((font) => font.status);
  });
  expect(fonts).toContain("loaded");
  expect(fonts).not.toContain("error");
});
