/*
 * Drives one sign-in object against a practice platform, where accounts.decide plays the user who
 * approves or denies a code. The page's side goes through start and poll, the agent's through
 * login, loginStatus and logout, and both work on the same pending sign-in. Each test gets a new
 * practice and a new sign-in, and the listener appends to heard, so the order and number of
 * notices can be checked.
 */
import { existsSync } from "node:fs";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createVantrelSignIn, type VantrelSignIn } from "#plugins/vantrel/sign-in/sign-in.ts";
import { type Practice, practise } from "../vantrel-sdk/signed-in.ts";

let practice: Practice;
let signIn: VantrelSignIn;
/** What everybody who listens was told. */
let heard: boolean[];
beforeEach(async () => {
  practice = await practise();
  signIn = createVantrelSignIn({ credentialsPath: practice.credentialsPath("cloud") });
  heard = [];
  signIn.onChange(async (isSignedIn) => void heard.push(isSignedIn));
});
afterEach(() => practice.end());

test("a sign-in that a page has begun is the agent's, too, and its end is heard though nobody asks", async () => {
  const { cloudUrl, accounts } = practice.platform;
  const begun = await signIn.start(cloudUrl);
  expect(begun).toMatchObject({ status: "authorization_pending", edition: "cloud", interval: 5 });
  // The agent joins the sign-in that is already pending at this address, so it gets the page's
  // code and not a second one.
  const { user_code: code } = await signIn.login({ backendBaseUrl: cloudUrl });
  expect(code).toBe(begun.userCode);

  accounts.decide(String(code), "approved");
  // This looks at heard alone, so the approval has to be noticed without a call to poll or login.
  await expect.poll(() => heard).toEqual([true]);
  expect((await signIn.poll(begun.flowId)).status).toBe("authenticated");
  expect((await signIn.login()).status).toBe("authenticated");
  expect(heard).toEqual([true]);
  await signIn.logout();
  expect(heard).toEqual([true, false]);
  expect((await signIn.loginStatus()).status).toBe("unauthenticated");
});

test("only the last sign-in counts, and none that was approved after a sign-out", async () => {
  const { cloudUrl, privateUrl, accounts } = practice.platform;
  const first = await signIn.start(cloudUrl);
  // Another address can't join the pending sign-in, so a new one begins and the first flow becomes
  // superseded.
  const agents = await signIn.login({ backendBaseUrl: privateUrl });
  expect(agents.user_code).not.toBe(first.userCode);
  expect((await signIn.poll(first.flowId)).status).toBe("superseded");
  const last = await signIn.start(cloudUrl);
  expect((await signIn.loginStatus()).user_code).toBe(last.userCode);

  // Nobody is signed in yet, but the sign-out is told all the same, which is the single false in
  // heard at the end.
  await signIn.logout();
  const codes = [first.userCode, agents.user_code, last.userCode];
  for (const code of codes) accounts.decide(String(code), "approved");
  // Waiting until this fourth sign-in has failed gives the three late approvals time to show an
  // effect, before the credentials file and heard are checked.
  const next = await signIn.start(cloudUrl);
  accounts.decide(String(next.userCode), "denied");
  await expect.poll(async () => (await signIn.poll(next.flowId)).status).toBe("failed");
  expect(existsSync(practice.credentialsPath("cloud"))).toBe(false);
  expect(heard).toEqual([false]);
});
