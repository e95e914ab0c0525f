import { once } from "node:events";
import { mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { startVirtualDisplay } from "../../scripts/virtual-display.ts";
import { givenDisplay } from "../fixtures/display.ts";
import { standInAgent } from "../fixtures/service.ts";
import { type StandInModel, settingsFor, startModel } from "../stand-ins/model.ts";
import { chooseAgent, send, turnEnd } from "./conversation.ts";
import { COMMANDS, processesOf, signal } from "./processes.ts";
import { launch, startProgram } from "./program.ts";

givenDisplay();
let model: StandInModel;
beforeAll(async () => {
  model = await startModel();
});
afterAll(() => model.close());

test("a service that dies in mid-answer is back within seconds, and nothing said is lost or doubled", async () => {
  const program = await startProgram({ models: settingsFor(model.url), agent: standInAgent() });
  onTestFinished(program.end);
  const { page, home } = program;
  await chooseAgent(page, "Claude Code");
  await send(page, "2000 words about corals, slowly");
  const answer = page.getByRole("article").last();
  // The kill has to land while words are still arriving. Waiting for more than 300 characters also
  // makes sure that the 100 kept as a sample are complete.
  await expect.poll(async () => (await answer.innerText()).length).toBeGreaterThan(300);
  const said = (await answer.innerText()).slice(0, 100);
  signal(home, COMMANDS.service, "SIGKILL");

  await page.getByText("Connection lost").first().waitFor();
  await expect.poll(() => page.getByText("Connection lost").count()).toBe(0);
  await turnEnd(page);
  const transcript = await page.getByRole("main").innerText();
  // Splitting at the sample gives one part more than it has occurrences: two parts mean once, one
  // part would mean lost, three would mean doubled.
  expect(transcript.split(said)).toHaveLength(2);

  await send(page, "What did I say?");
  await turnEnd(page);
  expect(await page.getByRole("article").last().innerText()).toContain("2000 words about corals");
});

test("a second start raises the first window, and closing it leaves no process behind", async () => {
  const program = await startProgram({ models: settingsFor(model.url) });
  onTestFinished(program.end);
  await send(program.page, "Hello");
  await turnEnd(program.page);

  // The same home makes this a second start of the same program. It has to exit with 0 by itself
  // while the first page stays open.
  const second = launch(program.home);
  expect((await once(second, "exit"))[0]).toBe(0);
  expect(program.page.isClosed()).toBe(false);

  expect(await program.close()).toBe(0);
  await expect.poll(() => processesOf(program.home)).toEqual([]);
});

test("a program whose desktop has ended ends with it", async () => {
  const desktop = await startVirtualDisplay();
  const program = await startProgram({ agent: standInAgent(), env: { DISPLAY: desktop.name } });
  onTestFinished(program.end);
  await desktop.end();
  await expect.poll(() => processesOf(program.home)).toEqual([]);
});

test("without a browser the program says what to install", async () => {
  const home = mkdtempSync(join(tmpdir(), "home-"));
  onTestFinished(() => rmSync(home, { recursive: true, force: true, maxRetries: 5 }));
  // What the launcher itself needs, and nothing else.
  for (const tool of ["dirname", "readlink"]) symlinkSync(`/usr/bin/${tool}`, join(home, tool));
  // The home doubles as the whole PATH, so no browser can be found through it. These values win
  // because launch spreads them last, and without output there would be no stderr to read.
  const program = launch(home, { env: { PATH: home, DISPLAY: "" }, output: true });
  let said = "";
  program.stderr?.on("data", (text) => {
    said += text;
  });
  await once(program, "exit");
  expect(said).toContain("apt-get install chromium");
});
