import { existsSync, mkdirSync, readdirSync, readlinkSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { DesktopBridge } from "#bridge/desktop.ts";
import { VERSION } from "../../scripts/build.ts";
import { givenDisplay } from "../fixtures/display.ts";
import { installProgram, makeVersion, offerVersion, updatesFolder } from "../fixtures/installed-program.ts";
import { standInAgent } from "../fixtures/service.ts";
import { startUpdateFeed, type UpdateFeed } from "../stand-ins/update-feed.ts";
import { prompt, send, turnEnd } from "./conversation.ts";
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
  const url = `${feed.url}${name}/feed`;
  const program = await installProgram(place, url);
  return {
    start: async (home?: string) => {
      const running = await startProgram({ program, agent: standInAgent(), ...(home && { home }) });
      onTestFinished(running.end);
      return running;
    },
    /** Puts a version into the feed that differs from the built one in these files. */
    async offer(version: string, changes?: Parameters<typeof makeVersion>[3]) {
      const release = await makeVersion(join(folder, name, "releases"), version, url, changes);
      await offerVersion(release, files, join(place, VERSION));
    },
    versions: () => readdirSync(place).sort(),
    current: () => readlinkSync(join(place, "zodivu")),
  };
}

const desktop = (page: Page, run: (updater: DesktopBridge["updater"]) => unknown) =>
  page.evaluate(`(${run})(desktop.updater)`);
const runningVersion = (page: Page) => page.evaluate("desktop.getAppVersion()");

async function loaded({ log }: RunningProgram, version: string): Promise<void> {
  await expect
    .poll(() => log().findLast(({ msg }) => msg === "updater.state"))
    .toMatchObject({ status: "downloaded", version });
}

test("the program updates itself on request and on quit, and every conversation goes on", async () => {
  const { start, offer, versions, current } = await install("twice");
  await offer("0.7.13");
  const program = await start();
  await send(program.page, "What are corals?");
  await turnEnd(program.page);
  await loaded(program, "0.7.13");
  desktop(program.page, (updater) => updater.quitAndInstall()).catch(() => undefined);
  await expect.poll(current).toBe("0.7.13/zodivu");
  const page = await program.nextPage();
  expect(await runningVersion(page)).toBe("0.7.13");
  await page.getByRole("button", { name: "What are corals?" }).first().click();
  await send(page, "What did I say?");
  await turnEnd(page);

  await offer("0.8.0");
  await desktop(page, (updater) => updater.check());
  await loaded(program, "0.8.0");
  await page.close();
  await expect.poll(() => program.process.exitCode).toBe(0);
  expect(current()).toBe("0.7.13/zodivu");

  const next = await start(program.home);
  await prompt(next.page).waitFor();
  await expect.poll(versions).toEqual(["0.8.0", "zodivu"]);
  expect(await runningVersion(next.page)).toBe("0.8.0");
  await next.page.getByRole("button", { name: "What are corals?" }).first().click();
  await next.page.getByText("What did I say?").first().waitFor();
  expect(existsSync(join(program.home, ".orvek", "settings.json"))).toBe(true);
});
