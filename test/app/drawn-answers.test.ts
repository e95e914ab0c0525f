/** Formulas and diagrams, drawn by libraries that a page loads only for them. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { fillHome } from "../fixtures/filled-home.ts";
import { openPages, type Pages } from "./pages.ts";

/**
 * Good and broken parts stand side by side: a formula that doesn't close, prices with dollar
 * signs, text right after a display formula, and a broken diagram that carries markup.
 */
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

/**
 * Indentation and two blank lines in a row make any lost whitespace show in the copy.
 */
const CODE = "def a():\n    return 1\n\n\ndef b():\n    return 2";

const home = mkdtempSync(join(tmpdir(), "home-"));
let pages: Pages;
beforeAll(async () => {
  // The chats are written before the service opens this home.
  await fillHome(home, {
    chats: [
      { name: "drawn", answer: ANSWER },
      { name: "copied", answer: `With $x^2$ try this:\n\n\`\`\`python\n${CODE}\n\`\`\`\n` },
    ],
  });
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
  // One inline and one display formula are drawn. The broken one and the prices must not count as
  // a third.
  expect(await answer.locator(".katex").count()).toBe(2);
  // The broken formula shows its source without the dollar signs around it, while those of the
  // prices stay.
  expect(await answer.innerText()).toContain("\\frac{a}{ or $5 and $6.");
  expect(await answer.innerText()).toContain("(3)");
  expect(await answer.locator("img").count()).toBe(0);
  // The title would have changed if the diagram's markup had become a real image whose loading
  // failed.
  expect(await page.title()).not.toBe("taken over");
  // The typesetter's letters lie beside its style sheet.
  const fonts = await page.evaluate(async () => {
    await document.fonts.ready;
    return [...document.fonts].filter((font) => font.family.includes("KaTeX")).map((font) => font.status);
  });
  // Faces that no formula uses may stay unloaded, so one loaded face is enough, but none may have
  // failed.
  expect(fonts).toContain("loaded");
  expect(fonts).not.toContain("error");
});

test("code and formulas that are marked and copied arrive as they were written, without what stands around them", async () => {
  const page = await pages.open("/conversation/copied", {
    permissions: ["clipboard-read", "clipboard-write"],
  });
  const answer = page.getByRole("article");
  await answer.getByText("return 2").waitFor();
  // Colouring splits the code into many elements, and the copy has to be right in that state.
  await answer.locator("[data-code-tokens] [style*=color]", { hasText: "return" }).first().waitFor();
  await answer.locator(".katex").waitFor();
  await answer.evaluate((element) => getSelection()?.selectAllChildren(element));
  await page.keyboard.press("Control+C");
  const copied = await page.evaluate(() => navigator.clipboard.readText());
  // Only line breaks may stand between the sentence and the code, so no label or button text of
  // the code block has come along.
  expect(copied.trim()).toMatch(/^With \$x\^2\$ try this:\n+def a/);
  expect(copied).toContain(CODE);
});
