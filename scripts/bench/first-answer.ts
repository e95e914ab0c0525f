import type { Page } from "playwright-core";
import { chooseAgent, openProject, send } from "../../test/e2e/conversation.ts";
import { startProgram } from "../../test/e2e/program.ts";
import { settingsFor, startModel } from "../../test/stand-ins/model.ts";
import { measureBareAgent } from "../bare-agent.ts";
import { type Figure, median } from "./figure.ts";

const ROUNDS = 5;
const PROMPT = "Tell me about corals";
const ALLOWANCE_MS = 300;
const AGENTS = { opencode: "OpenCode", "claude-code": "Claude Code" };

/** From sending the first prompt of a conversation to the first words of the answer. */
export async function firstAnswer(): Promise<Figure[]> {
  const model = await startModel();
  const settings = settingsFor(model.url);
  const figures: Figure[] = [];
  try {
    for (const [id, name] of Object.entries(AGENTS)) {
      const program = await startProgram({ models: settings });
      try {
        const { page, workspace } = program;
        await openProject(page, workspace);
        const bare: number[] = [];
        const measured: number[] = [];
        for (let round = 0; round < ROUNDS; round++) {
          // In turns, since the machine may have other work by now.
          const { sessionMs, firstTextMs } = await measureBareAgent(id, settings, [PROMPT]);
          bare.push(sessionMs + (firstTextMs[0] ?? 0));
          // At once: the agent has no time to get ready while somebody writes.
          await page.getByRole("button", { name: "New", exact: true }).click();
          await chooseAgent(page, name);
          measured.push(await timeToFirstWords(page, () => send(page, PROMPT)));
          await page.getByRole("button", { name: "Send" }).waitFor();
        }
        figures.push({
          what: `${name}'s first answer`,
          measured: median(measured),
          limit: median(bare) + ALLOWANCE_MS,
          unit: "ms",
        });
      } finally {
        await program.end();
      }
    }
  } finally {
    await model.close();
  }
  return figures;
}

/** Measured in the page itself: whoever looks from outside looks only twice a second. */
async function timeToFirstWords(page: Page, sending: () => Promise<void>): Promise<number> {
  const elapsed = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        let sentAt = Number.NaN;
        addEventListener("click", () => (sentAt = performance.now()), { capture: true, once: true });
        const changes = new MutationObserver(() => {
          if (!document.querySelector("article")?.textContent) return;
          changes.disconnect();
          requestAnimationFrame(() => resolve(performance.now() - sentAt));
        });
        changes.observe(document.body, { childList: true, subtree: true, characterData: true });
      }),
  );
  await sending();
  return elapsed;
}
