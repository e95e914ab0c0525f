/*
 * Times the program from its start command until a letter has been typed into it, and a bare
 * Chromium window until a frame is drawn, and allows the program two seconds more than the bare
 * window. The program's rounds share one home, so later rounds find what earlier ones left there,
 * while each bare round gets a new profile. The bare rounds begin only when the program's are
 * over, so the two don't slow each other.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { chromium } from "playwright-core";
import { prompt } from "../../test/e2e/conversation.ts";
import { startProgram } from "../../test/e2e/program.ts";
import { type Figure, medianOf } from "./figure.ts";

const ROUNDS = 5;
const ALLOWANCE_MS = 2000;

/** From the command to a window that takes text, beside a browser window on an empty page. */
export async function windowStart(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), "home-"));
  const measured = await medianOf(ROUNDS, async () => {
    const start = performance.now();
    const program = await startProgram({ home, program: join(import.meta.dirname, "start.sh") });
    await prompt(program.page).click();
    await program.page.keyboard.type("x");
    const elapsed = performance.now() - start;
    await program.close();
    return elapsed;
  });
  rmSync(home, { recursive: true, force: true });
  const bare = await medianOf(ROUNDS, bareWindow);
  return [
    {
      what: "From `npm start` to a window that takes text",
      measured,
      limit: bare + ALLOWANCE_MS,
      unit: "ms",
    },
  ];
}

/** From the command to a page of plain text on the screen. */
export async function bareWindow(): Promise<number> {
  const profile = mkdtempSync(join(tmpdir(), "bare-"));
  const start = performance.now();
  // Chromium doesn't start as root with its sandbox on; where getuid is missing, no flag is added.
  const flags = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [];
  const browser = spawn(
    "chromium",
    [
      `--user-data-dir=${profile}`,
      "--remote-debugging-port=0",
      "--no-first-run",
      "--app=data:text/html,",
      ...flags,
    ],
    { stdio: "ignore" },
  );
  const port = join(profile, "DevToolsActivePort");
  // The file can exist before it is fully written; the line break shows that the port on its first
  // line is complete.
  while (!existsSync(port) || !readFileSync(port, "utf8").includes("\n")) await wait(5);
  const driver = await chromium.connectOverCDP(
    `http://127.0.0.1:${readFileSync(port, "utf8").split("\n")[0]}`,
  );
  await driver.contexts()[0]?.pages()[0]?.evaluate("new Promise(requestAnimationFrame)");
  const elapsed = performance.now() - start;
  // Listening comes before the kill, or a quick exit could be missed and the wait would not end.
  const ended = once(browser, "exit");
  browser.kill();
  await ended;
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  return elapsed;
}
