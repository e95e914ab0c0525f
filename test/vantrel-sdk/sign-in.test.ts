/*
 * Tests how a sign-in comes about and how its credential file survives: a person's answer in the
 * browser, two programs renewing at once, a lock left behind and a damaged file. Practice
 * platforms are started through `practising`, which notes them for the hook to end. The test with
 * two programs runs caller.ts in processes of its own, since killing them must not touch the test,
 * and learns from their messages how they fare.
 */
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { existsSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { type Browser, chromium } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { findBrowser } from "#shell/chromium/find-browser.ts";
import { CredentialStore } from "#vantrel-sdk/core/credentials.ts";
import { ToolClientProvider } from "#vantrel-sdk/tool-client-provider.ts";
import type { StandInPlatform } from "../stand-ins/platform.ts";
import { type Practice, practise } from "./signed-in.ts";

const started: Practice[] = [];

// `splice(0)` empties the list while handing over its contents, so no platform is ended a second
// time after the next test.
afterEach(async () => {
  await Promise.all(started.splice(0).map((practice) => practice.end()));
});

async function practising(options?: Parameters<typeof practise>[0]): Promise<Practice> {
  const practice = await practise(options);
  started.push(practice);
  return practice;
}

test.each(["cloud", "private"] as const)(
  "a person decides in the browser about the %s edition, and only who is let in leaves a file",
  async (edition) => {
    const { platform, folder } = await practising();
    // A second platform whose codes last one second, for the person who comes too late.
    const hasty = await practising({ deviceCodeSeconds: 1 });
    // The computed key picks cloudUrl or privateUrl from the platform, depending on the edition
    // under test.
    const start = async (name: string, { [`${edition}Url` as const]: backendBaseUrl }: StandInPlatform) => {
      const credentialsPath = join(folder, name, "config.json");
      const provider = new ToolClientProvider({ credentialsPath });
      // Without a name and password the login returns at once, with an address where a person has
      // to decide.
      const { verification_uri: address } = await provider.login({ backendBaseUrl });
      const status = async () => (await provider.loginStatus()).status;
      return { provider, address: String(address), status, hasFile: () => existsSync(credentialsPath) };
    };
    const browser = await chromium.launch({
      executablePath: findBrowser({ name: "The test" }),
      args: ["--no-sandbox"],
    });
    try {
      const accepted = await start("accepted", platform);
      const refused = await start("refused", platform);
      const late = await start("late", hasty.platform);
      const left = await start("left", platform);
      await decide(browser, accepted.address, "允许");
      await decide(browser, refused.address, "拒绝");
      // The user withdraws before the person agrees. The approval that follows must not sign
      // anybody in.
      await left.provider.logout();
      await decide(browser, left.address, "允许");

      // The provider learns of the decision some time after the click, so the states are polled
      // for.
      await expect.poll(accepted.status).toBe("authenticated");
      await expect.poll(refused.status).toBe("failed");
      await expect.poll(late.status).toBe("expired");
      // By now the expired code has been waited for, which has given the late approval time to do
      // harm.
      expect(await left.status()).toBe("unauthenticated");
      const files = [accepted, refused, late, left].map(({ hasFile }) => hasFile());
      // In the order of the list: accepted, refused, late, left. Just the first has a file.
      expect(files).toEqual([true, false, false, false]);
      expect((await accepted.provider.getClient()).edition).toBe(edition);
    } finally {
      await browser.close();
    }
  },
);

async function decide(browser: Browser, address: string, answer: string): Promise<void> {
  const page = await browser.newPage();
  await page.goto(address);
  await page.getByRole("button", { name: answer }).click();
  // The page shows a status once the answer has been taken; closing it earlier could cut the
  // request off.
  await page.getByRole("status").waitFor();
  await page.close();
}

test("two programs on one credential file renew each other's sign-in, also when they are killed", async () => {
  const practice = await practising();
  await practice.signIn("cloud");
  const path = practice.credentialsPath("cloud");
  const store = new CredentialStore(path);
  const failures: unknown[] = [];
  // Three rounds with two new programs each, so the later ones start from the file that killed
  // programs have left.
  for (let round = 0; round < 3; round++) {
    const programs = [startCaller(path, failures), startCaller(path, failures)];
    for (let renewal = 0; renewal < 2; renewal++) {
      // The first answer may have been on its way already.
      for (const program of programs) await twoAnswers(program);
      practice.platform.accounts.revokeAccess();
    }
    // Up to 40 ms, so that the rounds end at different moments of the programs' work.
    await pause(Math.random() * 40);
    // Asks the platform about the token in the file itself: if it can still be used for renewal,
    // the file alone is enough to go on.
    const isSignedIn = async () =>
      practice.platform.accounts.isRefreshable((await store.load())?.refresh_token);
    await killBetweenRenewals(programs, isSignedIn);
  }
  expect(failures).toEqual([]);
  // The final proof: a client that knows nothing but the file still gets in.
  const next = new ToolClientProvider({ credentialsPath: path });
  expect((await next.getClient()).edition).toBe("cloud");
});

function startCaller(path: string, failures: unknown[]): ChildProcess {
  const program = fork(join(import.meta.dirname, "caller.ts"), [path]);
  // The program reports "answered" for a pair of calls that worked and otherwise the text of its
  // error, which is collected here instead of ending the run.
  program.on("message", (message) => {
    if (message !== "answered") failures.push(message);
  });
  return program;
}

async function twoAnswers(program: ChildProcess): Promise<void> {
  // The second wait begins after the first message has come, so it takes a later one.
  await once(program, "message");
  await once(program, "message");
}

/**
 * The platform has taken the old token and nobody has written down the new one: whoever dies just then is signed out, and
 * no client can help it. So the programs are held first, and die wherever else they are.
 */
async function killBetweenRenewals(
  programs: ChildProcess[],
  isSignedIn: () => Promise<boolean>,
): Promise<void> {
  for (;;) {
    // Both are held before the file is looked at. If one went on running, it could renew in
    // between and make the answer out of date.
    for (const program of programs) program.kill("SIGSTOP");
    await pause(20);
    const isSafe = await isSignedIn();
    // When the file is behind the platform, the programs go on for a moment and may write the new
    // token down. SIGKILL also ends a program that is held.
    for (const program of programs) program.kill(isSafe ? "SIGKILL" : "SIGCONT");
    if (isSafe) return;
    await pause(5);
  }
}

test("a lock that a dead program has left doesn't keep anybody out", async () => {
  const practice = await practising();
  await practice.signIn("cloud");
  const path = practice.credentialsPath("cloud");
  const store = new CredentialStore(path);
  const record = await store.load();
  if (!record) throw new Error("Nobody is signed in.");
  // In seconds, as `utimesSync` expects, and 31 of them in the past.
  const longAgo = Date.now() / 1000 - 31;
  // One of another program of the platform's, which writes nothing into its locks.
  writeFileSync(`${path}.lock`, "");
  utimesSync(`${path}.lock`, longAgo, longAgo);
  // Has to get past the abandoned lock, and must take it away afterwards.
  await store.save({ ...record, username: "changed" });
  expect(JSON.parse(readFileSync(path, "utf8")).username).toBe("changed");
  expect(existsSync(`${path}.lock`)).toBe(false);
});

test("a damaged credential file is replaced by the next sign-in", async () => {
  const practice = await practising();
  await practice.signIn("private");
  const path = practice.credentialsPath("private");
  // Not valid JSON, as if the writing had broken off.
  writeFileSync(path, "{");
  const provider = new ToolClientProvider({ credentialsPath: path });
  // The damage reads as nobody being signed in and raises no error, so the way to a new sign-in
  // stays open.
  expect(await provider.loginStatus()).toMatchObject({ status: "unauthenticated" });
  await practice.signIn("private");
  // The same provider as before: it has to notice the new file without being built again.
  expect(await provider.loginStatus()).toMatchObject({ status: "authenticated", username: "practice" });
});
