/*
 * Runs the desktop's dialogs, notifications and link opening against real programs on a display
 * and a session bus of their own. `HOME` and the bus address are put into this process's
 * environment before the tests, so the programs started from here inherit them. `xdotool` then
 * plays the user at the keyboard, and `dunstctl` reads and clicks what the notification service
 * shows.
 */
import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { DesktopDialogs } from "#shell/desktop/dialogs.ts";
import { DesktopNotifications } from "#shell/desktop/notifications.ts";
import { openExternal } from "#shell/desktop/open-external.ts";
import { givenDisplay } from "../fixtures/display.ts";

givenDisplay();
const home = mkdtempSync(join(tmpdir(), "desktop-"));
process.env.HOME = home;
const programs: ChildProcess[] = [];

beforeAll(async () => {
  const bus = spawn("dbus-daemon", ["--session", "--nofork", "--print-address"], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  programs.push(bus);
  // The daemon prints its address, ending in a line break, once it can be reached. Waiting for it
  // keeps tests from starting without a bus.
  const [address] = await once(bus.stdout, "data");
  process.env.DBUS_SESSION_BUS_ADDRESS = String(address).trim();
});
afterAll(() => {
  for (const program of programs.reverse()) program.kill();
  rmSync(home, { recursive: true, force: true });
});

const run = (program: string, ...args: string[]) => execFileSync(program, args, { encoding: "utf8" });

test.each([
  ["Escape", null],
  ["Return", "chosen"],
])("the folder dialog, answered with %s", async (key, expected) => {
  mkdirSync(join(home, "chosen"), { recursive: true });
  // Not awaited yet, because the dialog answers only after the keys below.
  const answer = new DesktopDialogs("Program").selectFolder();
  // `xdotool` exits with an error while no window matches, which makes `run` throw and `waitFor`
  // try again.
  await vi.waitFor(() => run("xdotool", "search", "--onlyvisible", "--name", "^Program$"));
  if (expected) {
    run("xdotool", "key", "ctrl+l");
    run("xdotool", "type", "--delay", "5", join(home, expected));
  }
  run("xdotool", "key", key);
  // For Escape `expected` is null and `&&` passes it on; for Return it becomes the full path of
  // the folder.
  expect(await answer).toBe(expected && join(home, expected));
});

test("a notification leads back to the program when it's clicked", async () => {
  // The title looks like an option and the body is over 250,000 characters long, so neither would
  // get through as a plain argument of a command.
  const notifications = new DesktopNotifications("Program");
  // Nothing runs yet; the bus starts what shows them.
  expect(await notifications.supported()).toBe(true);

  const clicked = vi.fn();
  // No program can be started with an argument as long as this.
  notifications.show({ title: "--done", body: `a <b>bold</b> & new ${"word ".repeat(50_000)}` }, clicked);
  await vi.waitFor(() => expect(run("dunstctl", "count", "displayed").trim()).toBe("1"));
  // Triggers the action of the notification on display, as a click would. The history read
  // afterwards lists notifications that have been closed.
  run("dunstctl", "action");
  await vi.waitFor(() => expect(clicked).toHaveBeenCalled());
  const [[shown]] = JSON.parse(run("dunstctl", "history")).data;
  expect(shown.summary.data).toBe("--done");
  // The markup must arrive escaped, as text to be shown, and the long body cut short with an
  // ellipsis.
  expect(shown.body.data).toMatch(/^a &lt;b&gt;bold&lt;\/b&gt; &amp; new word .*…$/);
});

test("web addresses open in the user's browser, and nothing else does", async () => {
  const opened = join(home, "opened");
  // Together these make a browser for this `HOME`: a script that appends its first argument to
  // `opened`, an entry that starts it, and the list that names the entry for https.
  const files: Record<string, string> = {
    browser: `#!/bin/sh\necho "$1" >> ${opened}\n`,
    ".config/mimeapps.list": "[Default Applications]\nx-scheme-handler/https=browser.desktop\n",
    ".local/share/applications/browser.desktop": `[Desktop Entry]\nType=Application\nName=B\nExec=${home}/browser %u\n`,
  };
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(home, path)), { recursive: true });
    writeFileSync(join(home, path), text, { mode: 0o755 });
  }
  // A shell would run `$(id)` or split the address at `&`. The file is read directly afterwards,
  // so the promise may settle only once the script has written.
  await openExternal("https://a.test/?x='$(id)'&y=1");
  expect(readFileSync(opened, "utf8")).toBe("https://a.test/?x='$(id)'&y=1\n");
  await expect(openExternal("file:///etc/passwd")).rejects.toThrow("Not a web address");
});
