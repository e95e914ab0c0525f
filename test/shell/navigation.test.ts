/*
 * Clicks through the ways in which a page can open a window or leave, and checks that the host is
 * told of each while the page stays where it is. One window serves all attempts in turn. The two
 * hooks write into one list, with "open" for new windows and "go" for navigations, and each
 * attempt is compared with the entries it should leave there.
 */
import type { Page } from "playwright-core";
import { expect, test, vi } from "vitest";
import { givenProgram } from "./given-program.ts";

const program = givenProgram();

/**
 * Some links are harder to catch: `#blank` is clicked on the element inside it, and `#stopped`
 * keeps its click from bubbling up to the document. `#handled` cancels the click and changes the
 * address itself.
 */
const PAGE = `
  <a id="blank" target="_blank" href="https://a.test/blank"><b>b</b></a>
  <a id="stopped" target="_blank" href="https://a.test/stopped" onclick="event.stopPropagation()">s</a>
  <a id="handled" target="_blank" href="https://a.test/handled" onclick="event.preventDefault(); history.pushState(0, '', '#handled')">h</a>
  <a id="plain" href="https://a.test/plain">p</a>
  <a id="mail" href="mailto:a@a.test">m</a>
  <a id="file" href="file:///etc/passwd">f</a>
  <a id="inside" href="test-app://bundle/inside">i</a>
  <iframe id="sandbox" sandbox="allow-scripts allow-popups" srcdoc="<a target=_blank href=https://a.test/sandbox>s</a>"></iframe>
  <form target="_blank" action="https://a.test/form"><button id="form">f</button></form>`;

/**
 * Each row is a name, an act and the entries it must leave. An empty list means that nothing may
 * be reported: the page dealt with the click, or the key has no effect. `noWaitAfter` keeps
 * Playwright from waiting for a navigation that won't come.
 */
const ATTEMPTS: [string, (user: Page) => Promise<unknown>, string[]][] = [
  ["a link with a target", (user) => user.click("#blank b"), ["open https://a.test/blank"]],
  ["one inside a card", (user) => user.click("#stopped"), ["open https://a.test/stopped"]],
  ["one that the page handles itself", (user) => user.click("#handled"), []],
  [
    "Ctrl and a link",
    (user) => user.click("#plain", { modifiers: ["Control"] }),
    ["open https://a.test/plain"],
  ],
  ["the middle button", (user) => user.click("#plain", { button: "middle" }), ["open https://a.test/plain"]],
  ["a form with a target", (user) => user.click("#form"), ["open https://a.test/form"]],
  ["window.open", (user) => user.evaluate("open('https://a.test/open')"), ["open https://a.test/open"]],
  [
    "a frame that may open windows",
    (user) => user.frameLocator("#sandbox").locator("a").click(),
    ["open https://a.test/sandbox"],
  ],
  ["a browser key", (user) => user.keyboard.press("Control+n"), []],
  ["a plain link", (user) => user.click("#plain", { noWaitAfter: true }), ["go https://a.test/plain"]],
  ["a mail link", (user) => user.click("#mail"), ["go mailto:a@a.test"]],
  ["a file link", (user) => user.click("#file"), ["go file:///etc/passwd"]],
  ["a script", (user) => user.evaluate("void (location = 'https://a.test/l')"), ["go https://a.test/l"]],
];

test("pages open no windows and leave only for allowed addresses", async () => {
  const refused: string[] = [];
  program.shell.windows.onWindowOpen((url) => refused.push(`open ${url}`));
  // The first function decides which addresses a page may go to, the second is told of those that
  // were turned down.
  program.shell.windows.setNavigationGuard(
    (url) => url.startsWith("test-app://bundle/"),
    (url) => refused.push(`go ${url}`),
  );
  program.pages["/"] = program.pages["/inside"] = PAGE;
  const window = await program.open("test-app://bundle/");
  const user = await program.user(window);

  for (const [attempt, act, expected] of ATTEMPTS) {
    refused.length = 0;
    await act(user);
    // An empty list matches at once, so without this pause a report that comes late would slip by,
    // or be counted against the next attempt.
    await user.waitForTimeout(100);
    await vi.waitFor(() => expect(refused, attempt).toEqual(expected));
    // Even a refused window must not appear for good as a second page in the browser.
    await vi.waitFor(() => expect(user.context().pages(), attempt).toHaveLength(1));
  }
  // The fragment was set by the page's own `pushState`. None of the refused navigations after it
  // has changed the address.
  expect(window.url()).toBe("test-app://bundle/#handled");

  // An address that the guard allows still works after all the refusals.
  await user.click("#inside");
  await vi.waitFor(() => expect(window.url()).toBe("test-app://bundle/inside"));
});
