/** What the user sees of the updater, with a host that is in whatever state the test says. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { UpdaterState } from "#bridge/desktop.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { openPages, type Pages } from "./pages.ts";

/**
 * One set of pages serves the whole file, and each test opens its own page from it with openAbout,
 * so no test sees the updater state that another one has told.
 */
let pages: Pages;
beforeAll(async () => {
  pages = await openPages({ home: scratchFolder() });
});
afterAll(() => pages.close());

/**
 * The test's handle on the simulated host, kept on the page's globalThis. Calling tell moves the
 * updater to a state, asked collects what the program requested of it, and canStore decides
 * whether setAutoUpdate succeeds.
 */
interface HostInPage {
  desktop: object;
  tell(state: UpdaterState): void;
  asked: string[];
  canStore: boolean;
}

/** The page about the program, in a desktop that can update it. */
async function openAbout(options: { isActive?: boolean; downloadPageUrl?: string; language?: string } = {}) {
  const { isActive = true, downloadPageUrl = "https://get.example/orvek", language = "en" } = options;
  const page = await pages.open("/setting/aboutus", { locale: language });
  // An init script takes effect from the next document load on, hence the reload further down.
  // Playwright sends the function to the page as text, so it can't see the test's variables, and
  // isActive and downloadPageUrl have to go in as an argument.
  await page.addInitScript(
    (facts) => {
      const host = globalThis as unknown as HostInPage;
      const listeners = new Set<(state: UpdaterState) => void>();
      // The last state is remembered for listeners that come later, since a component may
      // subscribe after the test has told a state.
      let now: UpdaterState = { status: "idle" };
      host.asked = [];
      host.canStore = true;
      host.tell = (state) => {
        now = state;
        for (const listener of listeners) listener(state);
      };
      // A request is noted and nothing more: no state follows from it. The test has to tell the
      // next state itself, as the host would.
      const ask = (name: string) => async () => void host.asked.push(name);
      const updater = {
        ...facts,
        check: ask("check"),
        download: ask("download"),
        quitAndInstall: ask("install"),
        getAutoUpdate: async () => true,
        // The request is noted before it can fail, so a refused change still appears in asked, for
        // instance as "automatic false".
        async setAutoUpdate(on: boolean) {
          host.asked.push(`automatic ${on}`);
          if (!host.canStore) throw new Error("The disk is full.");
        },
        // A new listener hears the current state at once and later ones through tell. The function
        // it gets back ends the subscription.
        onEvent(listener: (state: UpdaterState) => void) {
          listeners.add(listener);
          listener(now);
          return () => listeners.delete(listener);
        },
      };
      // The members are added to the desktop object that is already there, so whatever else it
      // offers stays usable.
      Object.assign(host.desktop, {
        updater,
        relaunchApp: async () => undefined,
        getAppVersion: async () => "0.7.12",
      });
    },
    { isActive, downloadPageUrl },
  );
  await page.reload();
  await page.getByRole("heading", { name: "Orvek" }).waitFor();
  return page;
}

const tell = (page: Page, state: UpdaterState) =>
  page.evaluate((next) => (globalThis as unknown as HostInPage).tell(next), state);
/**
 * Reading also empties the list, so each call gives what was requested since the one before.
 */
const asked = (page: Page) => page.evaluate(() => (globalThis as unknown as HostInPage).asked.splice(0));

/**
 * Numbers that need rounding: 42.6 is shown as 43%, 524288 bytes are 512.0 KB, 4466934 bytes are
 * about 4.26 and so 4.3 MB, and 10485760 bytes are exactly 10.0 MB.
 */
const HALF = { percent: 42.6, bytesPerSecond: 524_288, transferred: 4_466_934, total: 10_485_760 };
/**
 * The code's type is taken from the error state itself, so a code that UpdaterState doesn't know
 * fails the type check.
 */
const failure = (code: (UpdaterState & { status: "error" })["code"]): UpdaterState => ({
  status: "error",
  code,
  message: "",
});

test("each state has its words and its buttons", async () => {
  const page = await openAbout();
  const check = page.getByRole("button", { name: "Check for updates" });
  // Counts what the user can press now: disabled buttons are left out, and so are those without
  // text, such as a bare icon. An empty list in the cases below therefore doesn't mean that no
  // button is drawn.
  const buttons = () =>
    page.getByRole("main").getByRole("button", { disabled: false }).filter({ hasText: /./ }).allInnerTexts();
  const [look, load, byHand] = ["Check for updates", "Download", "Download manually"];
  const cases: [state: UpdaterState, says: string, buttons: string[]][] = [
    [{ status: "idle" }, "", [look]],
    [{ status: "checking" }, "Checking…", []],
    [{ status: "not-available", checkedAt: 1 }, "You're up to date", [look]],
    [{ status: "available", version: "0.7.13" }, "Version 0.7.13 available", [load, look]],
    [
      { status: "downloading", version: "0.7.13", progress: HALF },
      "Downloading 43% (512.0 KB/s, 4.3 MB/10.0 MB)",
      [],
    ],
    [{ status: "preparing-update", version: "0.7.13" }, "Preparing update…", []],
    [{ status: "downloaded", version: "0.7.13" }, "Version 0.7.13 is ready", ["Update"]],
    [{ status: "preparing-install", version: "0.7.13" }, "Installing", []],
    [failure("network"), "Update check failed, please try again later", [look]],
    [failure("mac-unsigned"), "This install type doesn't support automatic updates", [byHand, look]],
    [failure("read-only"), "This install type doesn't support automatic updates", [byHand, look]],
    [
      failure("did-not-start"),
      "The update was not installed; the app is still on the current version.",
      [look],
    ],
  ];
  for (const [state, says, offered] of cases) {
    await tell(page, state);
    // The state reaches the screen some time after tell, so the words are polled for. The buttons
    // are compared in sorted order, so their place on the page doesn't matter.
    await expect.poll(() => page.getByRole("status").first().innerText()).toBe(says);
    expect((await buttons()).toSorted(), says).toEqual(offered.toSorted());
  }
  // The last case was a failure, which offers no download, so the state goes back to one that has
  // both buttons.
  await tell(page, { status: "available", version: "0.7.13" });
  await page.getByRole("button", { name: "Download", exact: true }).click();
  await check.click();
  expect(await asked(page)).toEqual(["download", "check"]);
});

test("the user confirms before the program quits, and reads it when the update wasn't installed", async () => {
  const page = await openAbout({ downloadPageUrl: "" });
  await tell(page, { status: "downloaded", version: "0.7.13" });
  await page.getByRole("button", { name: "Update", exact: true }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("heading", { name: "Update Orvek now?" }).waitFor();
  await dialog.getByRole("button", { name: "Restart and update" }).click();
  expect(await asked(page)).toEqual(["install"]);
  // The click was merely noted by the simulated host, so the test tells the state that would come
  // next.
  await tell(page, { status: "preparing-install", version: "0.7.13" });
  await dialog.getByText("Preparing the update; the app will quit shortly.").waitFor();
  // The failure below is looked for in the dialog, so the user must still get to read it after
  // pressing Escape during the install.
  await page.keyboard.press("Escape");
  await tell(page, failure("mac-unsigned"));
  await dialog.getByRole("heading", { name: "Install didn't finish" }).waitFor();
  // Without a page to get it from there is no link to one.
  expect(await page.getByRole("button", { name: "Download manually" }).count()).toBe(0);
  await dialog.getByRole("button", { name: "Close" }).first().click();
  await expect.poll(() => dialog.count()).toBe(0);
});

test("a switch that could not be stored goes back", async () => {
  const page = await openAbout();
  const automatic = page.getByRole("switch", { name: "Automatic updates" });
  await expect.poll(() => automatic.getAttribute("aria-checked")).toBe("true");
  // The string runs in the page's global scope, where canStore is a property that the init script
  // has set. From here on setAutoUpdate rejects.
  await page.evaluate("canStore = false");
  await automatic.click();
  // Waiting for the request first makes sure that the switch is looked at after the click has
  // reached the host, not before.
  await expect.poll(() => asked(page)).toEqual(["automatic false"]);
  await expect.poll(() => automatic.getAttribute("aria-checked")).toBe("true");
});

test("a program that can't update itself says nothing of updates", async () => {
  const page = await openAbout({ isActive: false });
  await tell(page, { status: "downloaded", version: "0.7.13" });
  // A count doesn't wait for anything, so the page has to be drawn before the absence of a word
  // can mean something.
  await page.getByRole("heading", { name: "Platform" }).waitFor();
  expect(await page.getByText(/update/i).count()).toBe(0);
});
