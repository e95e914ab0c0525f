/*
 * Updates installed copies of the program through a local feed, both with versions that work and
 * with versions that fail to start. One feed server and one folder serve all tests, but each test
 * has its own subfolder with an installation, a feed and releases. The usual path is to offer a
 * version, wait until the log says it is downloaded, and then restart or quit. Which version is in
 * use is read from the link in the installation and from the running page, and a conversation
 * begun before the update must still be there after it.
 */
import { mkdirSync, readdirSync, readlinkSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { VERSION } from "../../scripts/build.ts";
import { givenDisplay } from "../fixtures/display.ts";
import {
  installProgram,
  makeVersion,
  offerVersion,
  updatesFolder,
  type VersionOptions,
} from "../fixtures/installed-program.ts";
import { withNewerSchema } from "../fixtures/newer-schema.ts";
import { standInAgent } from "../fixtures/service.ts";
import { startUpdateFeed, type UpdateFeed } from "../stand-ins/update-feed.ts";
import { prompt, send, turnEnd } from "./conversation.ts";
import { processesOf } from "./processes.ts";
import { type RunningProgram, startProgram } from "./program.ts";

givenDisplay();
const folder = updatesFolder("updates");
let feed: UpdateFeed;
beforeAll(async () => {
  feed = await startUpdateFeed(folder);
});
afterAll(async () => {
  await feed.close();
  rmSync(folder, { recursive: true, force: true });
});

/** A program of this test's own, with a feed that offers nothing yet. */
async function install(name: string) {
  const place = join(folder, name, "program");
  const files = join(folder, name, "feed");
  mkdirSync(files, { recursive: true });
  // The test's name is part of the address, so a version offered in one test isn't seen by the
  // program of the other.
  const url = `${feed.url}${name}/feed`;
  const program = await installProgram({ folder: place, feedUrl: url });
  return {
    // A given home continues an earlier run with its conversations. It is left in place at the end
    // of this run and removed by the start that created it.
    start: async (home?: string) => {
      const running = await startProgram({ program, agent: standInAgent(), ...(home && { home }) });
      onTestFinished(running.end);
      return running;
    },
    /** Puts a version into the feed that differs from the built one in these files. */
    async offer(version: string, changes?: VersionOptions["changes"]) {
      const release = await makeVersion({
        folder: join(folder, name, "releases"),
        version,
        feedUrl: url,
        changes,
      });
      await offerVersion(release, files, join(place, VERSION));
    },
    // The listing holds the link beside the version folders, which is why the expected lists
    // contain "zodivu" as well.
    versions: () => readdirSync(place).sort(),
    // The target begins with the version, such as 0.7.13/zodivu, and so tells which one the next
    // start will use.
    current: () => readlinkSync(join(place, "zodivu")),
  };
}

const runningVersion = (page: Page) => page.evaluate("desktop.getAppVersion()");

/**
 * Only the newest state counts, since the log also keeps the states of earlier updates in the same
 * home.
 */
async function loaded({ log }: RunningProgram, version: string): Promise<void> {
  await expect
    .poll(() => log().findLast(({ msg }) => msg === "updater.state"))
    .toMatchObject({ status: "downloaded", version });
}

/** What the user does about an update that is there. */
async function restartAndUpdate(page: Page): Promise<void> {
  // Names match by substring and regardless of case unless exact is set, so "Update" alone would
  // also find "Restart and update".
  await page.getByRole("button", { name: "Update", exact: true }).click();
  await page.getByRole("button", { name: "Restart and update" }).click();
}

async function lookForUpdates(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Settings", exact: true }).click();
  await page.getByRole("button", { name: "About" }).click();
  await page.getByRole("button", { name: "Check for updates" }).click();
}

const conversation = (page: Page) => page.getByRole("button", { name: "What are corals?" }).first();

test("the program updates itself on request and on quit, and every conversation goes on", async () => {
  const { start, offer, versions, current } = await install("twice");
  await offer("0.7.13");
  const program = await start();
  await send(program.page, "What are corals?");
  await turnEnd(program.page);
  await loaded(program, "0.7.13");
  await restartAndUpdate(program.page);
  // The link is polled because the switch happens while the program restarts. The old page is gone
  // by then, so the test goes on with the next one.
  await expect.poll(current).toBe("0.7.13/zodivu");
  const page = await program.nextPage();
  expect(await runningVersion(page)).toBe("0.7.13");
  await conversation(page).click();
  await send(page, "What did I say?");
  await turnEnd(page);

  await offer("0.8.0");
  await lookForUpdates(page);
  await loaded(program, "0.8.0");
  await page.close();
  // This is still the process launched at the beginning: it has stayed through the first update
  // and ends only now, with the window.
  await expect.poll(() => program.process.exitCode).toBe(0);
  // Quitting with 0.8.0 downloaded leaves the link as it was. The change shows after the next
  // start, which also clears away the older version.
  expect(current()).toBe("0.7.13/zodivu");

  const next = await start(program.home);
  await prompt(next.page).waitFor();
  await expect.poll(versions).toEqual(["0.8.0", "zodivu"]);
  expect(await runningVersion(next.page)).toBe("0.8.0");
  await conversation(next.page).click();
  await next.page.getByText("What did I say?").first().waitFor();
});

test("a version that doesn't come up gives way to the one before, and isn't tried again", async () => {
  const { start, offer, versions, current } = await install("broken");
  const program = await start();
  const { home, log } = program;
  let { page } = program;
  await send(page, "What are corals?");
  await turnEnd(page);

  // The two versions fail at different depths. The first exits as soon as its main script runs,
  // the second gets as far as its service, which has a newer schema and then throws.
  const broken: [version: string, file: string, edit: (text: string) => string][] = [
    ["0.7.13", "app/main/index.js", () => "process.exit(3)"],
    [
      "0.7.14",
      "resources/server/index.js",
      (text) => withNewerSchema(text).replace("await runner.endOrphans()", 'throw new Error("broken")'),
    ],
  ];
  for (const [version, file, edit] of broken) {
    await offer(version, { [file]: edit });
    await lookForUpdates(page);
    await loaded(program, version);
    // The log goes on across restarts, so the starts so far are counted first and subtracted
    // later.
    const starts = log().filter(({ msg }) => msg === "app.ready").length;
    await restartAndUpdate(page);
    await expect
      .poll(() => log().findLast(({ msg }) => /^updater.firstStart/.test(msg)))
      .toMatchObject({
        msg: "updater.firstStart.failed",
        version,
      });
    // At most two starts may be added: one of the broken version, if it gets that far, and one of
    // the version before. More would mean that the broken one was tried again.
    expect(log().filter(({ msg }) => msg === "app.ready").length - starts, version).toBeLessThanOrEqual(2);
    page = await program.nextPage();
    expect(await runningVersion(page)).toBe(VERSION);
    expect(processesOf(home).filter(({ command }) => command.includes("zenity"))).toEqual([]);
    // The conversation must still be listed by the old version, also after the broken one came
    // with a newer schema.
    await conversation(page).waitFor();
    await expect.poll(versions).toEqual([VERSION, "zodivu"]);
    await expect
      .poll(() => log().findLast(({ msg }) => msg === "updater.state"))
      .toMatchObject({ status: "error", code: "did-not-start" });
  }

  // Two failures in a row must not block updates as such: a later version that works is still
  // offered, loaded and put in use.
  await offer("0.7.16");
  await lookForUpdates(page);
  await loaded(program, "0.7.16");
  await restartAndUpdate(page);
  await expect.poll(current).toBe("0.7.16/zodivu");
  await conversation(await program.nextPage()).waitFor();
});
