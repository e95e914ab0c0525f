/** Shows the whole program at work: a real agent, on a practice model, in a folder of its own. */
import { join } from "node:path";
import { openProject, permission, send, turnEnd } from "../test/e2e/conversation.ts";
import { startProgram } from "../test/e2e/program.ts";
import { settingsFor, startModel } from "../test/stand-ins/model.ts";
import { buildProgram } from "./build.ts";
import { startVirtualDisplay } from "./virtual-display.ts";

/**
 * The arguments are joined with spaces, so `node scripts/demo.ts Make a plan` sends "Make a plan"
 * without quotes.
 */
const PROMPT = process.argv.slice(2).join(" ") || "Add a hello.txt that greets me";
const PICTURE = join(import.meta.dirname, "..", "dist", "demo.png");

await buildProgram();
/**
 * The display comes before the program, which needs its name as DISPLAY to open a window there.
 */
const display = await startVirtualDisplay();
const model = await startModel({ tokensPerSecond: 200 });
const program = await startProgram({ models: settingsFor(model.url), env: { DISPLAY: display.name } });
try {
  const { page, workspace } = program;
  await openProject(page, workspace);
  await send(page, PROMPT);
  console.log(`You: ${PROMPT}`);
  const allow = permission(page).getByRole("button", { name: "Allow", exact: true });
  // Playwright runs this when the button is in the way of a later step, and then waits for it to
  // go, so several requests in one turn are answered one by one.
  await page.addLocatorHandler(allow, async () => {
    console.log(`The agent asks: ${(await permission(page).innerText()).split("\n").join(" ")}`);
    await allow.click();
  });
  await turnEnd(page);
  console.log(`\n${await page.getByRole("article").last().innerText()}\n`);
  await display.picture(PICTURE);
  console.log(`The window: ${PICTURE}`);
} finally {
  // The program goes first, as it still uses the other two.
  await program.end();
  await model.close();
  await display.end();
}
