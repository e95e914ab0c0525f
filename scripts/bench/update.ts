/*
 * Installs a program in a folder of its own, offers it another version and measures the bytes the
 * feed sends, the longest wait for an answer meanwhile and the memory held afterwards. The order
 * is fixed: the prompt must be in view before the version is offered, and the memory is read only
 * after a rest. Closing goes backwards, program before feed before folder, since the program runs
 * from that folder and loads from that feed.
 */
import { rmSync } from "node:fs";
import { join } from "node:path";
import type { DesktopBridge } from "#bridge/desktop.ts";
import { filesBelow } from "#main/updater/feed.ts";
import { prompt } from "../../test/e2e/conversation.ts";
import { type RunningProgram, startProgram } from "../../test/e2e/program.ts";
import {
  installProgram,
  makeVersion,
  offerVersion,
  updatesFolder,
} from "../../test/fixtures/installed-program.ts";
import { standInAgent } from "../../test/fixtures/service.ts";
import { startUpdateFeed } from "../../test/stand-ins/update-feed.ts";
import { PROGRAM_DIR, VERSION } from "../build.ts";
import type { Figure } from "./figure.ts";
import { memoryOf } from "./process-memory.ts";

/** All that is made from our own sources, and none of what packages bring. */
const OWN_CODE = /^(app\/main|app\/renderer\/(?!v\/)|resources\/server)\/?.*\.(js|css|html)$/;
const NEXT_VERSION = "99.0.0";
const IDLE_MS = 10_000;
const PAUSE_MS = 5;

/** An update that changes every file of our own code: what it loads, and what the user notices of it. */
export async function update(): Promise<Figure[]> {
  const folder = updatesFolder("bench");
  const feed = await startUpdateFeed(join(folder, "feed"));
  try {
    const place = join(folder, "program");
    const program = await installProgram({ folder: place, feedUrl: feed.url, withAgents: true });
    const running = await startProgram({ program, agent: standInAgent() });
    try {
      await prompt(running.page).waitFor();
      // OWN_CODE is anchored at the start, so it needs paths relative to the version's folder:
      // app/main/index.js passes, app/renderer/v/a.js doesn't.
      const ownCode = filesBelow(join(PROGRAM_DIR, VERSION)).filter((path) => OWN_CODE.test(path));
      // One more line break at the end is enough to make a file's content new while its code does
      // the same as before.
      const release = await makeVersion({
        folder: join(folder, "releases"),
        version: NEXT_VERSION,
        feedUrl: feed.url,
        changes: Object.fromEntries(ownCode.map((path) => [path, (text) => `${text}\n`])),
        withAgents: true,
      });
      await offerVersion(release, join(folder, "feed"), join(place, VERSION));
      const longestCall = await whileUpdating(running);
      await running.page.waitForTimeout(IDLE_MS);
      return [
        { what: "Update of our own code", measured: feed.sent() / 1e6, limit: 20, unit: "MB" },
        { what: "Longest call while it loads", measured: longestCall, limit: 50, unit: "ms" },
        {
          what: "Memory of the idle host after it",
          measured: memoryOf(running.process),
          limit: 100,
          unit: "MB",
        },
      ];
    } finally {
      await running.end();
    }
  } finally {
    await feed.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

function whileUpdating({ page }: RunningProgram): Promise<number> {
  // This function runs in the page and can't see the constants here, so the pause goes in as an
  // argument.
  return page.evaluate(async (pauseMs) => {
    const { desktop } = globalThis as unknown as { desktop: DesktopBridge };
    let status = "";
    // Listening starts before the check, so that no status told during it is missed.
    const stop = desktop.updater.onEvent((state) => {
      status = state.status;
    });
    await desktop.updater.check();
    let longest = 0;
    while (status !== "downloaded") {
      // Without this the loop would go on asking after a failed download.
      if (status === "error") throw new Error("The update could not be loaded.");
      const start = performance.now();
      await desktop.getAppVersion();
      longest = Math.max(longest, performance.now() - start);
      // As often as a busy window asks; without a pause, the host's memory would tell of the questions.
      await new Promise((resolve) => setTimeout(resolve, pauseMs));
    }
    stop();
    return longest;
  }, PAUSE_MS);
}
