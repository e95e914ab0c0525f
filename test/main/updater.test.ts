/** What the updater makes of what it's told, with the parts of both systems played by the test, and its clock as well. */
import { afterEach, beforeEach, expect, test, vi } from "vitest";

await vi.hoisted(() => import("../fixtures/scratch-home.ts"));

import type { UpdaterErrorCode, UpdaterState } from "../../src/bridge/desktop.ts";
import type { DesktopSettings } from "../../src/main/desktop-settings.ts";
import type { FacilityEvent } from "../../src/main/updater/facility.ts";
import { classifyUpdaterError, resolvePendingUpdateAction } from "../../src/main/updater/rules.ts";
import { createUpdater } from "../../src/main/updater/updater.ts";

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

// The clock starts at 0 and moves when a test advances it, so hours pass at once. void keeps the
// hook from returning a value, as Vitest would take a returned function for a cleanup.
beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

/**
 * Builds an updater whose surroundings write down what they are asked to do. Without isActive
 * there is no facility at all, and the native updater exists on darwin alone. canInstall: false
 * makes the install fail after it has been recorded.
 */
function makeUpdater({
  platform = "linux",
  settings = {},
  isActive = true,
  canInstall = true,
}: {
  platform?: NodeJS.Platform;
  settings?: DesktopSettings;
  isActive?: boolean;
  canInstall?: boolean;
} = {}) {
  const done: string[] = [];
  const states: UpdaterState[] = [];
  // Does nothing until the updater creates its facility and hands over its listener.
  let tell: (event: FacilityEvent) => void = () => undefined;
  // The updater puts its own listeners here, so a test can play the system's answer by calling
  // ready or fail.
  const native = { ready: () => {}, fail: (_message: string) => {} };
  const updater = createUpdater({
    version: "0.7.12",
    packaged: true,
    platform,
    ...(isActive && {
      createFacility: (onEvent) => {
        tell = onEvent;
        return {
          check: async () => void done.push("check"),
          download: async () => void done.push("download"),
          setInstallOnQuit: (isOn) => done.push(`install on quit: ${isOn}`),
          async quitAndInstall() {
            done.push("install");
            if (!canInstall) throw new Error("No update has been loaded.");
          },
        };
      },
    }),
    ...(platform === "darwin" && {
      nativeUpdater: {
        check: () => void done.push("native check"),
        onDownloaded(listener) {
          native.ready = listener;
        },
        onError(listener) {
          native.fail = listener;
        },
      },
    }),
    readSettings: () => settings,
    // Writes into the object the test passed in, so the test can read afterwards what was saved.
    writeSettings: (patch) => Object.assign(settings, patch),
    log: () => undefined,
    broadcast: (state) => states.push(state),
    exit: () => done.push("exit"),
    relaunch: async () => done.push("relaunch"),
    tempFolder: "/tmp",
  });
  return {
    updater,
    settings,
    native,
    // The wrapper looks up tell at the time of the call. Returning the variable itself would hand
    // out the value it has at that moment.
    tell: (event: FacilityEvent) => tell(event),
    /** Since it was asked last. */
    done: () => done.splice(0),
    state: () => states.at(-1),
  };
}

const AVAILABLE = { type: "available", version: "0.7.13" } as const;
const DOWNLOADED = { type: "downloaded", version: "0.7.13" } as const;
/**
 * Stands for a service that stops without trouble.
 */
const beforeQuit = async () => undefined;

test("it looks at the start and every four hours, as long as the user wants that", async () => {
  const { updater, done } = makeUpdater();
  updater.start();
  // The settings are empty here, so looking for updates is on unless the user turns it off.
  expect(done()).toEqual(["check"]);
  // Eight hours hold two intervals of four, and so two more checks.
  await vi.advanceTimersByTimeAsync(8 * HOUR_MS);
  expect(done()).toEqual(["check", "check"]);
  updater.setAutoUpdateEnabled(false);
  await vi.advanceTimersByTimeAsync(8 * HOUR_MS);
  // While it's off the intervals pass without a check.
  expect(done()).toEqual([]);
  // The last look was eight hours ago.
  updater.setAutoUpdateEnabled(true);
  // Turning it on checks at once if the last look is four hours old or more. An hour later the
  // same call finds a fresh look and does nothing.
  expect(done()).toEqual(["check"]);
  await vi.advanceTimersByTimeAsync(HOUR_MS);
  updater.setAutoUpdateEnabled(true);
  expect(done()).toEqual([]);
});

test("what is found is loaded at once, or when the user says so", async () => {
  const settings: DesktopSettings = { autoUpdate: false };
  const { updater, tell, done, state } = makeUpdater({ settings });
  tell(AVAILABLE);
  expect(done()).toEqual([]);
  // Two requests at the same time share one download.
  await Promise.all([updater.downloadUpdate(), updater.downloadUpdate()]);
  expect(done()).toEqual(["download"]);
  tell(DOWNLOADED);
  expect(done()).toEqual(["install on quit: true"]);
  expect(state()).toEqual({ status: "downloaded", version: "0.7.13" });
  // The version is saved so that a later run can tell whether an update was waiting.
  expect(settings.pendingUpdateVersion).toBe("0.7.13");
  // With an update already loaded, asking again doesn't start a new check.
  await updater.checkForUpdates();
  expect(done()).toEqual([]);
});

test("a version that gave way to this one is not loaded again", () => {
  // The setting names a version that is known not to work here. That version alone is barred:
  // 0.7.14 is loaded as usual.
  const { tell, done, state } = makeUpdater({ settings: { uninstallableUpdateVersion: "0.7.13" } });
  tell(AVAILABLE);
  expect(state()).toMatchObject({ status: "error", code: "did-not-start" });
  expect(done()).toEqual([]);
  tell({ type: "available", version: "0.7.14" });
  expect(done()).toEqual(["download"]);
});

test("a program that has lost its service to a failed install starts again", async () => {
  const { updater, tell, done } = makeUpdater({ canInstall: false });
  tell(DOWNLOADED);
  // Empties the list, so that what follows shows just the steps of the install.
  done();
  const stopFails = () => Promise.reject(new Error("it runs on"));
  await expect(updater.quitAndInstallUpdate({ beforeQuit: stopFails })).rejects.toThrow("it runs on");
  // The service couldn't be stopped and still runs, so the install isn't tried and no relaunch is
  // needed.
  expect(done()).toEqual([]);
  await updater.quitAndInstallUpdate({ beforeQuit });
  // This time beforeQuit has succeeded, and the install fails after it. The program would be left
  // without its service, so it relaunches, and the call itself doesn't reject.
  expect(done()).toEqual(["install", "relaunch"]);
});

test("a program without a feed keeps the user's choice and does nothing else", async () => {
  const { updater, settings, done } = makeUpdater({ isActive: false });
  updater.start();
  updater.setAutoUpdateEnabled(true);
  await updater.checkForUpdates();
  // The choice is saved although nothing can act on it, and no check is recorded.
  expect([updater.getUpdaterState(), settings.autoUpdate, done()]).toEqual([{ status: "idle" }, true, []]);
});

test("on macOS the system has a minute to accept a version, and another one when it's to be installed", async () => {
  const { updater, tell, done, state, native } = makeUpdater({ platform: "darwin" });
  tell(AVAILABLE);
  tell(DOWNLOADED);
  expect(state()).toEqual({ status: "preparing-update", version: "0.7.13" });
  // Installing on quit stays off while the system hasn't accepted the version yet.
  expect(done().slice(-2)).toEqual(["install on quit: false", "native check"]);
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  // The system has said nothing for a minute, and the update is offered all the same. The wait for
  // its answer is taken up again at the install.
  expect(state()).toEqual({ status: "downloaded", version: "0.7.13" });

  // The expectation is attached before the clock moves, so the rejection finds a handler when it
  // comes.
  const late = expect(updater.quitAndInstallUpdate({ beforeQuit })).rejects.toThrow("Timed out waiting");
  expect(state()?.status).toBe("preparing-install");
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  await late;
  // The second minute without an answer is a failure. No install was sent to the facility by then.
  expect(state()).toMatchObject({ status: "error", code: "unknown" });

  tell(DOWNLOADED);
  // An answer from the system ends the preparation at once, without the minute.
  native.ready();
  expect(state()).toEqual({ status: "downloaded", version: "0.7.13" });
  done();
  // With the version accepted the install goes ahead, and within the next second the program exits
  // by itself.
  await updater.quitAndInstallUpdate({ beforeQuit });
  await vi.advanceTimersByTimeAsync(1000);
  expect(done()).toEqual(["install", "exit"]);
});

test("what macOS refuses for its signature is never offered for installation again", async () => {
  const { updater, tell, done, state, native, settings } = makeUpdater({ platform: "darwin" });
  tell(AVAILABLE);
  tell(DOWNLOADED);
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  const refused = expect(updater.quitAndInstallUpdate({ beforeQuit })).rejects.toThrow("code signature");
  // Comes while the install is waiting, so its text becomes the reason of the rejection.
  native.fail("the code signature did not pass");
  await refused;
  expect(state()).toMatchObject({ status: "error", code: "mac-unsigned" });
  // The version moves from pending to uninstallable. Were it still pending, a later run would look
  // for it again.
  expect(settings).toMatchObject({ uninstallableUpdateVersion: "0.7.13", pendingUpdateVersion: undefined });
  done();
  // The same version is found and loaded once more, but the state stays an error and install on
  // quit stays off.
  tell(AVAILABLE);
  tell(DOWNLOADED);
  expect(state()).toMatchObject({ status: "error", code: "mac-unsigned" });
  expect(done().at(-1)).toBe("install on quit: false");
});

test("a failure is told by its kind", () => {
  const packaged = (platform: NodeJS.Platform) => ({ platform, isPackaged: true });
  const fromSource = { platform: "darwin", isPackaged: false } as const;
  // The place counts as much as the words: "not signed" is mac-unsigned in a packaged program on
  // darwin, something else when run from source, and unknown on linux, where signatures play no
  // part.
  const cases: [
    message: string,
    where: Parameters<typeof classifyUpdaterError>[1],
    code: UpdaterErrorCode,
  ][] = [
    ["Could not locate update bundle: not signed", fromSource, "dev-install-unsupported"],
    ["the app is not signed", packaged("darwin"), "mac-unsigned"],
    ["the app is not signed", packaged("linux"), "unknown"],
    ["EACCES: permission denied, mkdir '/opt/x/.loading'", packaged("linux"), "read-only"],
    ["fetch failed: read ECONNRESET", packaged("linux"), "network"],
    ["latest-linux-x64.yml of the feed is damaged", packaged("linux"), "feed"],
    ["HttpError: 500", packaged("linux"), "feed"],
    ["ENOSPC: no space left on device", packaged("linux"), "unknown"],
  ];
  for (const [message, where, code] of cases)
    expect(classifyUpdaterError(message, where), message).toBe(code);
});

test("what an earlier run has loaded is looked for again, until it's installed", () => {
  // A pending version newer than the running one is still to be installed: 0.7.13 over 0.7.12
  // gives "restore". If both are equal the install has happened, and a text that isn't a version
  // is of no use, so both are cleared.
  const cases = [
    [undefined, "0.7.12", "none"],
    ["0.7.13", "0.7.12", "restore"],
    ["0.7.12", "0.7.12", "clear"],
    ["no version", "0.7.12", "clear"],
  ] as const;
  for (const [pending, current, action] of cases)
    expect(resolvePendingUpdateAction(pending, current)).toBe(action);
});
