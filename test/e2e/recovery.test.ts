/*
 * Kills or hangs single parts of the browser and follows the host's log until the program shows
 * its prompt again. Each test has a fresh program and begins once the prompt is there, so the
 * first start has already left its own entries in the log. That is why several waits ask for the
 * second entry of an event. A page that has died can't be used again, so the tests go on with the
 * one from nextPage.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { givenDisplay } from "../fixtures/display.ts";
import { standInAgent } from "../fixtures/service.ts";
import { prompt } from "./conversation.ts";
import { COMMANDS, processesOf, signal } from "./processes.ts";
import { type RunningProgram, startProgram } from "./program.ts";

givenDisplay();
let program: RunningProgram;
beforeEach(async () => {
  program = await startProgram({ agent: standInAgent() });
  onTestFinished(program.end);
  await prompt(program.page).waitFor();
});

/** Waits until the host has logged this so many times. */
const logged = (event: string, times = 1) =>
  vi.waitFor(() => {
    // The log is read anew on each attempt. With times at 2, the wait lasts until two entries
    // exist and answers the second, whatever follows it.
    const entries = program.log().filter(({ msg }) => msg === event);
    expect(entries.length, event).toBeGreaterThanOrEqual(times);
    return entries[times - 1] as Record<string, unknown>;
  });

test.each([
  ["page", COMMANDS.page],
  ["browser", COMMANDS.browser],
])("a killed %s comes back with what its user sees", async (_what, command) => {
  // Pid and command are noted before the kill. Finding the same pair at the end shows that the
  // host lived through it and wasn't started anew.
  const [host] = processesOf(program.home).filter((each) => COMMANDS.host.test(each.command));
  expect(signal(program.home, command, "SIGKILL")).not.toEqual([]);
  await logged("renderer.reload");
  await logged("renderer.didFinishLoad", 2);
  await prompt(await program.nextPage()).waitFor();
  expect(processesOf(program.home)).toContainEqual(host);
});

test("a crash of the graphics at the start begins a new run without them", async () => {
  const { pid } = program.process;
  signal(program.home, COMMANDS.graphics, "SIGKILL");
  expect(await logged("app.restart.exit")).toMatchObject({
    reason: "early-startup-gpu-crash",
    relaunch: true,
  });
  await logged("gpu.hardware-acceleration.disabled");
  await logged("server.ready", 2);
  await prompt(await program.nextPage()).waitFor();
  // The launched process must still be running, and the second bootstrap must carry its pid: the
  // new run takes place under the same process id, so whoever started the program sees no exit.
  expect(program.process.exitCode).toBe(null);
  expect(await logged("main.bootstrap", 2)).toMatchObject({ pid });
  const settings = JSON.parse(readFileSync(join(program.home, ".orvek", "settings.json"), "utf8"));
  expect(settings.gpuAcceleration).toBe(false);
});

test("a page that hangs for good begins anew", async () => {
  // This promise can't resolve because the loop never ends, so it isn't awaited. The catch takes
  // the rejection that comes when the page goes away.
  program.page.evaluate("while (true);").catch(() => undefined);
  await logged("window.unresponsive");
  expect(await logged("renderer.reload")).toMatchObject({ reason: "unresponsive" });
  await logged("renderer.didFinishLoad", 2);
  await prompt(await program.nextPage()).waitFor();
});
