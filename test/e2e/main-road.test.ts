import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test } from "vitest";
import { givenDisplay } from "../fixtures/display.ts";
import { standInAgent } from "../fixtures/service.ts";
import { MODEL_IDS, type StandInModel, settingsFor, startModel } from "../stand-ins/model.ts";
import {
  AGENT_PATIENCE_MS,
  answerPermission,
  chooseAgent,
  chooseFolder,
  prompt,
  send,
  turnEnd,
} from "./conversation.ts";
import { type RunningProgram, startProgram, writeModels } from "./program.ts";

givenDisplay();
let model: StandInModel;
beforeAll(async () => {
  model = await startModel({ key: "practice-key" });
});
afterAll(() => model.close());

describe.each(["OpenCode", "Claude Code"])("with %s", (agent) => {
  // Not a constant within a test either: the restart below puts the second program here.
  let program: RunningProgram;
  beforeEach(async () => {
    program = await startProgram({ models: settingsFor(model.url), agent: standInAgent() });
    onTestFinished(program.end);
  });

  test("a prompt becomes an edit that was asked for, and is there after a restart", async () => {
    const { page, workspace, home } = program;
    await chooseFolder(page, workspace);
    await chooseAgent(page, agent);
    await send(page, "Add a hello.txt that greets me");
    await answerPermission(page, "Reject");
    await turnEnd(page);
    // The refusal is checked once the turn has ended, since before that the agent might still be
    // about to write the file.
    expect(existsSync(join(workspace, "hello.txt"))).toBe(false);

    await send(page, "Add a hello.txt that greets me, please");
    await answerPermission(page, "Allow");
    await turnEnd(page);
    expect(readFileSync(join(workspace, "hello.txt"), "utf8")).toMatch(/hello/i);
    // Read before the program closes, to be compared with what the restarted one shows.
    const answer = await lastAnswer(page);
    // Agents name their conversations.
    const title = await page.getByRole("main").getByRole("heading", { level: 1 }).innerText();

    expect(await program.close()).toBe(0);
    // Just the home folder is handed on, so the conversation has to come from what was stored
    // there. The page taken from the first program is gone by now, hence program.page from here
    // on.
    program = await startProgram({ home });
    onTestFinished(program.end);
    await program.page.getByRole("button", { name: title }).first().click();
    await expect.poll(() => lastAnswer(program.page)).toBe(answer);
  });

  test("a command waits for permission from the first prompt on, and Stop stops it", async () => {
    const { page, workspace } = program;
    await chooseFolder(page, workspace);
    await chooseAgent(page, agent);
    await send(page, "Run touch made-by-agent");
    await answerPermission(page, "Reject");
    await turnEnd(page);
    expect(existsSync(join(workspace, "made-by-agent"))).toBe(false);

    await send(page, "2000 words about corals, slowly");
    // Stop is pressed once some of the answer can be read, so that it interrupts a turn under way.
    await page.getByRole("article").last().getByText("coral").first().waitFor();
    await page.getByRole("button", { name: "Stop" }).click();
    await turnEnd(page);
    await page.getByText("Manually stopped").first().waitFor();
  });

  test("a wrong key shows the provider's own words, and the right one works at the next prompt", async () => {
    const { page, home } = program;
    const wrong = settingsFor(model.url);
    // Every provider gets the wrong key, so the agent can't get through by another one.
    for (const provider of Object.values(wrong.providers)) provider.apiKey = "stale-key";
    writeModels(home, wrong);
    await chooseAgent(page, agent);
    await send(page, "Hello there");
    // The words quote the last four characters of the key that was sent, "stale-key".
    const refusal = page.getByText('The key ending in "-key" is not valid.').first();
    await refusal.waitFor({ timeout: AGENT_PATIENCE_MS });
    await turnEnd(page);

    // The settings change while the program runs, and the next prompt has to use them without a
    // restart.
    writeModels(home, settingsFor(model.url));
    // Remembers how many requests there were, so that those with the wrong key don't count below.
    const before = model.requests.length;
    await send(page, "300 words about corals");
    await turnEnd(page);
    const heard = model.requests.slice(before);
    // One successful request for a known model is enough, as an agent may send others around it.
    expect(heard.some((request) => request.status === 200 && MODEL_IDS.includes(request.model))).toBe(true);
    await expect(prompt(page).isVisible()).resolves.toBe(true);
  });
});

/** Without its time: a window notes when it has heard the words, and the service when they came, a moment earlier. */
async function lastAnswer(page: Page): Promise<string> {
  // The pattern is tied to the end of the text, so similar digits within the answer stay.
  return (await page.getByRole("article").last().innerText()).replace(/\d\d-\d\d \d\d:\d\d$/, "");
}
