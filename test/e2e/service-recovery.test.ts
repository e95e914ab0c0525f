/*
 * Takes the service away from a running program in three ways: killed again and again, frozen so
 * that it can't react, and orphaned by the death of the host. The tests read two sources together,
 * the host's log for what it decided and the process list for what is really left. A program
 * counts as running once its prompt is visible, which is where the kills may begin.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { givenDisplay } from "../fixtures/display.ts";
import { standInAgent } from "../fixtures/service.ts";
import { settingsFor, startModel } from "../stand-ins/model.ts";
import { chooseAgent, permission, prompt, send } from "./conversation.ts";
import { COMMANDS, processesOf, signal } from "./processes.ts";
import { type RunningProgram, startProgram } from "./program.ts";

givenDisplay();
/** Half a minute of pauses between the restarts is meant. */
const RESTARTS_LIMIT_MS = 60_000;

async function givenRunningProgram(): Promise<RunningProgram> {
  const program = await startProgram({ agent: standInAgent() });
  onTestFinished(program.end);
  await prompt(program.page).waitFor();
  return program;
}

test("a service that is killed comes back at its address, and is given up after the sixth time", async () => {
  const program = await givenRunningProgram();
  const events = (name: string) => program.log().filter(({ msg }) => msg === name);
  for (let kills = 1; kills <= 6; kills++) {
    // Each kill waits for the matching start: the first for one server.ready, the sixth for six.
    // Otherwise a signal could go out while no service is there, and the count would be off.
    await vi.waitFor(() => expect(events("server.ready")).toHaveLength(kills), RESTARTS_LIMIT_MS);
    signal(program.home, COMMANDS.service, "SIGKILL");
  }
  await vi.waitFor(() => expect(events("server.restart.giveup")).toHaveLength(1));
  // Pages hold on to the service's address, so all six starts must report the same origin, which
  // leaves a single entry in the set.
  const origins = new Set(events("server.ready").map(({ origin }) => origin));
  expect(origins.size).toBe(1);
  // Six kills lead to five restarts, as the last one is answered by giving up. The pauses double
  // from 1 to 16 seconds and add up to 31.
  expect(events("server.restart.scheduled").map(({ delayMs }) => delayMs)).toEqual([
    1000, 2000, 4000, 8000, 16_000,
  ]);
  await vi.waitFor(() => {
    const [box] = processesOf(program.home).filter(({ command }) => command.includes("zenity"));
    expect(box?.command).toContain("The background service crashed repeatedly. Please restart the app.");
  });
});

test("a service that ignores every request to end doesn't outlive the program", async () => {
  const program = await givenRunningProgram();
  // A stopped process can't run its handler for a polite signal, but SIGKILL still ends it. The
  // log must therefore name that as the outcome.
  signal(program.home, COMMANDS.service, "SIGSTOP");
  expect(await program.close()).toBe(0);
  expect(program.log().find(({ msg }) => msg === "server.stop.done")).toMatchObject({ outcome: "sigkilled" });
  // There is no polling here: by the time the program has exited, the service must already be
  // gone.
  expect(processesOf(program.home)).toEqual([]);
});

test("whoever kills the host leaves nothing behind, not even an agent at work", async () => {
  const model = await startModel();
  onTestFinished(() => model.close());
  const program = await startProgram({ models: settingsFor(model.url), agent: standInAgent() });
  onTestFinished(program.end);
  await chooseAgent(program.page, "Claude Code");
  await send(program.page, "Run touch made-by-agent");
  // An open permission keeps the agent in the middle of its turn, so its process is surely there
  // when the host dies.
  await permission(program.page).waitFor();
  expect(processesOf(program.home).some(({ command }) => command.includes("runtime-deps"))).toBe(true);
  // SIGKILL can't be caught, so the host gets no chance to clean up. The others have to end
  // without its help.
  program.process.kill("SIGKILL");
  await vi.waitFor(() => expect(processesOf(program.home)).toEqual([]));
});
