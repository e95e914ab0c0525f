/** What holds for all screens: who may see them, in which language, and that everyone can work with them. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { AccountState } from "#service-api/account.ts";
import { seriousFaults } from "../fixtures/accessibility.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

/**
 * Gives the conversation a plan, a heading and a table, so that its screen has more than plain
 * text to examine. The doubled backslashes keep the sequences for line breaks inside the one `say`
 * line.
 */
const ANSWER =
  "plan +Count; >Compare; Write\nsay ## Reefs\\n\\n| Site | Cover |\\n| --- | --- |\\n| North | 41 % |";

let pages: Pages;
/** Its route. */
let conversation: string;

// The conversation made here is used by several tests. `ask` builds its address from
// `conversation`, so the route has to be set first.
beforeAll(async () => {
  pages = await openPages({ home: scratchFolder() });
  const { body } = await pages.service.call("POST", "/api/conversations", {
    type: "acp",
    name: "Which reefs recover fastest?",
    extra: { backend: "stand-in", workspace: "", noProject: true },
  });
  conversation = `/conversation/${body.id}`;
  await ask(ANSWER);
});
afterAll(() => pages?.close());

test.each(["light", "dark"] as const)(
  "no %s screen has a serious accessibility fault",
  async (colorScheme) => {
    const page = await pages.open("/", { colorScheme });
    for (const route of ["/", conversation, "/plugins", "/setting", "/setting/aboutus", "/nowhere"]) {
      // Changes the hash alone, so the program moves from screen to screen without loading anew.
      await page.evaluate((hash) => location.assign(hash), `#${route}`);
      await page.waitForTimeout(400); // colours are measured once nothing fades any more
      // The route is given as the message, so a failure names its screen.
      expect(await seriousFaults(page, "body"), route).toEqual([]);
    }
    // Comes last, because from here on the page gets made-up answers about the account.
    await signIn(page, { status: "waiting_browser", login: { verificationUri: "https://sign.in/42" } });
    expect(await seriousFaults(page, "body")).toEqual([]);
    await page.context().close();
  },
);

// Chinese of another region gets the Chinese texts, and a language without texts of its own falls
// back to English.
test.each([
  ["zh-TW", "设置", "Settings"],
  ["fr-FR", "Settings", "设置"],
])("a browser that prefers %s never shows a text of the other language", async (locale, own, other) => {
  const page = await pages.open("/", { locale });
  // Takes effect with the reload below, where it runs before the page's own scripts. It collects
  // the text after each batch of changes, so a wrong language that shows just briefly is caught as
  // well.
  await page.addInitScript(() => {
    const seen = new Set<string>();
    Object.assign(globalThis, { seen });
    // Watches the document because the body does not exist yet at this moment, which is also why
    // the body is read with a question mark.
    new MutationObserver(() => seen.add(document.body?.textContent ?? "")).observe(document, {
      childList: true,
      subtree: true,
      characterData: true,
    });
  });
  await page.reload();
  await page.getByRole("button", { name: own, exact: true }).waitFor();
  const seen = await page.evaluate(() => [...(globalThis as unknown as { seen: Set<string> }).seen].join());
  // Proves that the record works; with an empty one the next check would pass without meaning.
  expect(seen).toContain(own);
  expect(seen).not.toContain(other);
  await page.context().close();
});

test("the keyboard alone reaches every setting and keeps its place", async () => {
  const page = await pages.open("/");
  const focused = () => page.locator(":focus");
  await page.getByRole("button", { name: "Settings", exact: true }).focus();
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "General" }).waitFor();
  // Opening the settings must move the focus to the heading, not drop it with the button that was
  // pressed.
  await expect.poll(() => focused().textContent()).toBe("General");

  await page.getByRole("combobox", { name: "Language" }).focus();
  await page.keyboard.press("Enter");
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "通用" }).waitFor();
  // The new language replaces the texts around the box, and the focus must still be on it
  // afterwards.
  await expect.poll(() => focused().getAttribute("role")).toBe("combobox");
  expect(await page.locator("html").getAttribute("lang")).toBe("zh-CN");

  // Tab leaves the box for the next group of buttons, the arrow moves within that group, and Enter
  // presses the one reached.
  await page.keyboard.press("Tab");
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("Enter");
  await expect.poll(() => focused().getAttribute("aria-pressed")).toBe("true");
  await page.context().close();
});

test("whoever has to sign in sees how, and nothing else", async () => {
  const page = await pages.open("/");
  // Without these rights the browser refuses to let the test read the clipboard.
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const answers = await signIn(page, { status: "restoring" });
  await page.getByText("Checking sign-in status…").waitFor();
  // As long as the account's state is unsettled there must be no field to write in.
  expect(await page.getByRole("textbox").count()).toBe(0);

  // Nothing is reloaded or clicked here, so the page has to ask again by itself to learn of the
  // change.
  answers.state = { status: "signed_out" as AccountState["status"], lastError: "expired" };
  await page.getByText("The sign-in request expired. Please sign in again.").waitFor();
  const login = { verificationUri: "https://sign.in/42" };
  // Set before the click, since the request that the click sends takes its answer from here.
  answers.afterPost = { status: "waiting_browser", login };
  // The wait starts together with the click; begun afterwards, it could miss the window.
  const [opened] = await Promise.all([page.waitForEvent("popup"), button("Sign in").click()]);
  expect(opened.url()).toBe(login.verificationUri);
  await opened.close();
  await button("Copy link").click();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(login.verificationUri);

  // Without a state the requests fail with 500, which the page must tell as a service out of
  // reach.
  answers.state = undefined;
  await page.getByText("Cannot reach the local service").waitFor();
  answers.state = { status: "authenticated", user: { displayName: "Mei Lin" } };
  await button("Retry").click();
  await button("Mei Lin").waitFor();

  // Signing out is a POST too, so this becomes the state that the page gets next.
  answers.afterPost = { status: "unavailable", lastError: "config" };
  await button("Mei Lin").click();
  await page.getByRole("menuitem", { name: "Sign out" }).click();
  await page.getByText("Check enterprise.backendBaseUrl in settings.json").waitFor();
  // Trying again can't mend a wrong setting, so no button for it may appear.
  expect(await button("Retry").count()).toBe(0);
  await page.context().close();
});

test("a prompt waits in its field until the project that it goes to is trusted", async () => {
  const folder = scratchFolder();
  // This file in the workspace is what makes the program ask for trust. The conversations without
  // a project in the other tests get by without the question.
  writeFileSync(join(folder, ".mcp.json"), "{}");
  const { body } = await pages.service.call("POST", "/api/conversations", {
    type: "acp",
    name: "Greeting",
    extra: { backend: "stand-in", workspace: folder },
  });
  const page = await pages.open(`/conversation/${body.id}`);
  const field = page.getByRole("main").getByRole("textbox");
  await field.fill("say Hello");
  await field.press("Enter");
  await page.getByText("Do you trust this project?").waitFor();
  // A second Enter was not meant for the question.
  await page.keyboard.press("Enter");
  // The stray Enter closes the question without granting trust: the focus is back in the field and
  // the prompt has not gone out.
  await expect.poll(() => field.evaluate((element) => element === document.activeElement)).toBe(true);
  expect(await field.innerText()).toBe("say Hello");

  await field.press("Enter");
  await page.getByRole("button", { name: "I trust it" }).click();
  // The exact match finds the answer and not the prompt, which reads "say Hello".
  await page.getByRole("main").getByText("Hello", { exact: true }).waitFor();
  // An empty editor may still give a line break, hence the trimming.
  expect((await field.innerText()).trim()).toBe("");
  await page.context().close();
});

test("the desktop hears where the user is and what is ready, and leads there", async () => {
  const page = await pages.open("/");
  const told: unknown[] = [];
  // Lets the page call into the test. It has to be there before the reload, since the script below
  // picks it up when the page starts.
  await page.exposeFunction("tell", (what: unknown) => told.push(what));
  await page.addInitScript(() => {
    const { desktop, tell } = globalThis as unknown as { desktop: object; tell: (what: unknown) => void };
    // Keeps the page's own callback under a global name, so that the test can later play the user
    // who clicks a notice.
    const onActivated = (activate: unknown) => {
      Object.assign(globalThis, { activate });
      return () => undefined;
    };
    // Routes and notices land in the same list in the order they are told: routes as strings,
    // notices as objects. `desktop` must exist by now, because assigning to undefined throws.
    Object.assign(desktop, { notifications: { setActiveRoute: tell, show: tell, onActivated } });
  });
  // Waiting begins before the reload so that the response can't slip by. The prompt is sent after
  // it, or the turn might be over before the page listens.
  const hearsService = page.waitForResponse("**/api/events");
  await page.reload();
  await hearsService;
  await ask("say Two of them do.");
  const notice = expect.objectContaining({ kind: "conversation_done", route: conversation });
  await expect.poll(() => told).toContainEqual(notice);
  expect(told[0]).toBe("/");
  await page.evaluate((route) => {
    (globalThis as unknown as { activate: (activation: object) => void }).activate({ route });
  }, conversation);
  await page.getByText("Two of them do.", { exact: true }).waitFor();
  // The activation has led to the conversation, so its route is the last one told.
  await expect.poll(() => told.at(-1)).toBe(conversation);
  await page.context().close();
});

test.each([
  {
    locale: "en",
    rename: "Rename",
    actions: "More actions",
    gone: "This conversation no longer exists.",
    missing: 'Ghost could not be started: there is no program "/no/such/program".',
    away: "The background service does not answer.",
  },
  {
    locale: "zh-CN",
    rename: "重命名",
    actions: "更多操作",
    gone: "该对话已不存在。",
    missing: "无法启动 Ghost：找不到程序“/no/such/program”。",
    away: "后台服务没有响应。",
  },
])("failures are told in $locale", async ({ locale, rename, actions, gone, missing, away }) => {
  const { call } = pages.service;
  // An agent whose program does not exist, so that a conversation with it fails as soon as it is
  // opened.
  const { body: ghost } = await call("POST", "/api/agents", {
    name: "Ghost",
    command: "/no/such/program",
    args: [],
    env: {},
  });
  const conversationOf = async (name: string, backend: string): Promise<string> => {
    const extra = { backend, workspace: "", noProject: true };
    return (await call("POST", "/api/conversations", { type: "acp", name, extra })).body.id;
  };
  const haunted = await conversationOf("Haunted", ghost.id);
  const page = await pages.open(`/conversation/${haunted}`, { locale });
  await page.getByText(missing).first().waitFor();

  const renameRow = async (name: string) => {
    const row = page.locator("[data-index]", { has: page.getByRole("button", { name, exact: true }) });
    await row.hover();
    await row.getByRole("button", { name: actions }).click();
    await page.getByRole("menuitem", { name: rename }).click();
    // No field is clicked first: choosing to rename has to put the focus into it.
    await page.keyboard.type("Another name");
    await page.keyboard.press("Enter");
  };
  // Deletes the conversation just before the rename reaches the service. The page still shows the
  // row, but the service no longer knows it.
  await page.route(`**/api/conversations/${haunted}`, async (route) => {
    if (route.request().method() === "PATCH") await call("DELETE", `/api/conversations/${haunted}`);
    await route.continue();
  });
  await renameRow("Haunted");
  await page.getByText(gone).waitFor();

  await pages.stopService();
  // Uses the conversation from the setup, since the haunted one is gone by now.
  await renameRow("Which reefs recover fastest?");
  await page.getByText(away).waitFor();
  await page.context().close();
  // The tests of this file share the service, so it is handed back running.
  await pages.restartService();
});

/** Has a prompt answered without any window. */
async function ask(content: string): Promise<void> {
  // The page's route becomes the service's address: `/conversation/42` turns into
  // `/api/conversations/42/messages`.
  const turn = await fetch(
    `${pages.service.origin}/api${conversation.replace("conversation", "conversations")}/messages`,
    {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({ content }),
    },
  );
  // `fetch` resolves with the headers already; reading the body to its end is what waits for the
  // answer.
  await turn.text();
}

/** Answers for an organisation's account, which no service has yet; the page begins anew with them. */
async function signIn(page: Page, state: AccountState) {
  // Returned to the test, which changes it while the page is open; the handler below reads it anew
  // at each request.
  const answers: { state?: AccountState; afterPost?: AccountState } = { state };
  await page.route("**/api/account/**", (route) => {
    // A POST first makes `afterPost` the current state and then answers with it. If none was set,
    // the state becomes undefined and the request fails.
    if (route.request().method() === "POST") answers.state = answers.afterPost;
    return answers.state ? route.fulfill({ json: answers.state }) : route.fulfill({ status: 500 });
  });
  // Set on the context, because the sign-in page opens in a window of its own, which a route of
  // `page` would not cover.
  await page.context().route("https://sign.in/**", (route) => route.fulfill({ body: "Welcome" }));
  await page.reload();
  await page.getByRole("main").waitFor();
  return answers;
}
