/** Measures the built program beside the barest thing that does the same, both in this run. */

import { bundlePrograms } from "../test/fixtures/bundled-programs.ts";
import type { Figure } from "./bench/figure.ts";
import { files } from "./bench/files.ts";
import { firstAnswer } from "./bench/first-answer.ts";
import { host } from "./bench/host.ts";
import { longConversation } from "./bench/long-conversation.ts";
import { longList } from "./bench/long-list.ts";
import { models } from "./bench/models.ts";
import { pageChanges } from "./bench/page-changes.ts";
import { platform } from "./bench/platform.ts";
import { platformPlugIn } from "./bench/platform-plug-in.ts";
import { platformTools } from "./bench/platform-tools.ts";
import { plugIns } from "./bench/plug-ins.ts";
import { previews } from "./bench/previews.ts";
import { schedules } from "./bench/schedules.ts";
import { service } from "./bench/service.ts";
import { update } from "./bench/update.ts";
import { watchedCommands } from "./bench/watched-commands.ts";
import { windowStart } from "./bench/window-start.ts";
import { buildProgram } from "./build.ts";
import { startVirtualDisplay } from "./virtual-display.ts";

/**
 * The keys are the names that the command line takes. The benches run in this order, whatever
 * order they were asked for in.
 */
const BENCHES: Record<string, () => Promise<Figure[]>> = {
  start: windowStart,
  answer: firstAnswer,
  host,
  service,
  platform,
  "platform-tools": platformTools,
  "platform-plug-in": platformPlugIn,
  "plug-ins": plugIns,
  watched: watchedCommands,
  list: longList,
  conversation: longConversation,
  previews,
  schedules,
  pages: pageChanges,
  files,
  models,
  update,
};

const chosen = process.argv.slice(2);
// Both have to be done before the first bench, which could otherwise start a program that is still
// being written.
await Promise.all([buildProgram(), bundlePrograms()]);
const display = await startVirtualDisplay();
// Set before the benches, so that child processes that inherit the environment open their windows
// on the virtual display.
process.env.DISPLAY = display.name;
let missed = 0;
try {
  for (const [name, bench] of Object.entries(BENCHES)) {
    if (chosen.length > 0 && !chosen.includes(name)) continue;
    // One bench at a time, so that they don't take the machine's time from each other.
    for (const { what, measured, limit, unit } of await bench()) {
      // A figure equal to its limit passes, which a limit of 0 late frames relies on.
      const isMissed = measured > limit;
      if (isMissed) missed++;
      const figures = `${measured.toFixed(1)} ${unit}, at most ${limit.toFixed(1)} ${unit}`;
      console.log(`${isMissed ? "MISSED" : "ok    "}  ${what}: ${figures}`);
    }
  }
} finally {
  await display.end();
}
// Sets the code instead of exiting at once, so that pending output is still written.
if (missed > 0) process.exitCode = 1;
