import { chooseAgent, openProject, send } from "../../test/e2e/conversation.ts";
import { startProgram } from "../../test/e2e/program.ts";
import { settingsFor, startModel } from "../../test/stand-ins/model.ts";
import { measureBareAgent } from "../bare-agent.ts";
import { type Figure, medianOf } from "./figure.ts";

const ROUNDS = 3;
const ALLOWANCE_MS = 300;
const AGENTS = { opencode: "OpenCode", "claude-code": "Claude Code" };

/** From sending the first prompt of a conversation to the first words of the answer. */
export async function firstAnswer(): Promise<Figure[]> {
  const model = await startModel();
  const settings = settingsFor(model.url);
  const figures: Figure[] = [];
  try {
    for (const [id, name] of Object.entries(AGENTS)) {
      const bare = await medianOf(ROUNDS, async () => {
        const { sessionMs, firstTextMs } = await measureBareAgent(id, settings, ["Tell me about corals"]);
        return sessionMs + (firstTextMs[0] ?? 0);
      });
      const program = await startProgram({ models: settings });
      try {
        const { page, workspace } = program;
        await openProject(page, workspace);
        const measured = await medianOf(ROUNDS, async () => {
          await chooseAgent(page, name);
          const start = performance.now();
          await send(page, "Tell me about corals");
          await page.getByRole("article").last().waitFor();
          const elapsed = performance.now() - start;
          await page.getByRole("button", { name: "Send" }).waitFor();
          await page.getByRole("button", { name: "New", exact: true }).click();
          return elapsed;
        });
        figures.push({ what: `${name}'s first answer`, measured, limit: bare + ALLOWANCE_MS, unit: "ms" });
      } finally {
        await program.end();
      }
    }
  } finally {
    await model.close();
  }
  return figures;
}
