/** The page of the remote channel and what windows show of its chats, with a chat platform on this machine. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { seriousFaults } from "../fixtures/accessibility.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { APP, type ChatPlatform, startChatPlatform, textOf } from "../stand-ins/chat-platform.ts";
import { openPages, type Pages } from "./pages.ts";

let platform: ChatPlatform;
let pages: Pages;
let page: Page;
beforeAll(async () => {
  platform = await startChatPlatform();
  pages = await openPages({ home: scratchFolder(), env: { ORVEK_CHAT_PLATFORM: platform.url } });
  // The first two tests share this page and build on each other: the second needs the credentials
  // that the first one stores.
  page = await pages.open("/setting/channel");
});
afterAll(async () => {
  await pages?.close();
  await platform?.close();
});

const button = (name: string) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByLabel(name, { exact: true });
/**
 * Reads what the service has stored, which may differ from what the page shows while something is
 * being typed.
 */
const stored = async () => (await pages.service.call("GET", "/api/channel")).body.settings.adapters.feishu;

test("a channel is set up with the keyboard alone, and a wrong secret is named as such", async () => {
  await button("Start").press("Enter");
  await page.getByText("No channel is enabled").first().waitFor();
  await field("Enable channel").focus();
  // Enter opens the list, the arrow moves to an entry and the second Enter takes it.
  for (const key of ["Enter", "ArrowDown", "Enter"]) await page.keyboard.press(key);
  await field("App ID").focus();
  await page.keyboard.type(APP.appId);
  await page.keyboard.press("Tab");
  await page.keyboard.type("wrong");
  // What was typed last is saved before the start.
  await button("Start").press("Enter");
  await page.getByText("app secret invalid").first().waitFor();
  await page.getByText("Connection failed").waitFor();
  expect(await field("App Secret").getAttribute("type")).toBe("password");
  expect(await seriousFaults(page, "main")).toEqual([]);

  await field("App Secret").fill(APP.appSecret);
  await button("Start").press("Enter");
  await page.getByText("Connected", { exact: true }).waitFor();
  expect(await stored()).toMatchObject({ enabled: true, ...APP });
});

test("what is being typed stays while the page asks for the channel's state", async () => {
  await page.clock.install();
  // The reload lets the page's scripts start on the replaced clock, so their timers obey `runFor`.
  await page.reload();
  await button("More settings").press("Enter");
  await field("Whitelist").focus();
  await page.keyboard.type(" ou_ann,, ou_bob ,");
  // The channel is stopped behind the page's back. "Not connected" can then appear only if the
  // page has asked again, and that is the moment when unsaved typing could be overwritten.
  await pages.service.call("POST", "/api/channel/stop");
  await page.clock.runFor(6000);
  await page.getByText("Not connected").waitFor();
  expect(await field("Whitelist").inputValue()).toBe(" ou_ann,, ou_bob ,");
  // Leaving the field saves it. " ou_ann,, ou_bob ," is split at the commas, trimmed and rid of
  // its empty parts, which gives two users and the tidy text "ou_ann, ou_bob".
  await page.keyboard.press("Tab");
  await expect.poll(async () => (await stored()).allowedUsers).toEqual(["ou_ann", "ou_bob"]);
  await expect.poll(() => field("Whitelist").inputValue()).toBe("ou_ann, ou_bob");
  // The next test needs a connected channel, because its conversation begins with a message from
  // the chat.
  await button("Start").press("Enter");
  await page.getByText("Connected", { exact: true }).waitFor();
});

test("windows show the conversation that a chat has begun, and whichever answers first settles it for both", async () => {
  page = await pages.open();
  const id = await platform.say({ text: "ask-permission echo done" });
  await page
    .getByRole("button", { name: /ask-permission echo done/ })
    .first()
    .click();
  const panel = page.getByRole("region", { name: "Permission required" });
  await panel.waitFor();
  // The card must have reached the chat before it can be pressed there.
  await expect.poll(() => platform.repliesTo(id).length).toBe(1);
  const [card] = platform.repliesTo(id);
  if (card) await platform.press(card, "Allow");
  await panel.waitFor({ state: "detached" });

  const next = await platform.say({ text: "ask-permission echo again" });
  await panel.waitFor();
  await panel.getByRole("button", { name: "Allow" }).first().click();
  // This time the window answers, and the chat's first reply must change to say so.
  await expect.poll(() => platform.repliesTo(next).map((message) => textOf(message))[0]).toMatch(/^Allowed/);
});
