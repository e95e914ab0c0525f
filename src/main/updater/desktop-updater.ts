/** The updater as this program has it: where its feed is named, what it may replace, and how windows reach it. */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import parseVersion from "semver/functions/valid.js";
import { IpcChannels } from "#bridge/channels.ts";
import type { DesktopShell } from "#shell/port.ts";
import { BUILD_UPDATE_FEED_URL, PATHS, RELEASE_PROFILE } from "../build.ts";
import { readDesktopSettings, writeDesktopSettings } from "../desktop-settings.ts";
import { errorText } from "../log/bounded-fields.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";
import type { QuitHandling } from "../quit.ts";
import { createFeedFacility, type FeedFacilityOptions } from "./facility.ts";
import type { ProgramFolder } from "./program-folder.ts";
import { createUpdater, type Updater } from "./updater.ts";

const UPDATE_DEBUG_ENV = "ORVEK_UPDATE_DEBUG";
const UPDATE_DEBUG_CURRENT_VERSION_ENV = "ORVEK_UPDATE_DEBUG_CURRENT_VERSION";
const DEVELOPMENT_CACHE = `com.vantrel-umo.desktop-${RELEASE_PROFILE}-debug`;

/**
 * Joins the updater to the shell and lets windows reach it. Where there is no feed, the updater is
 * made without createFacility, but the handlers are registered all the same, so a window's request
 * still finds one.
 */
export function createDesktopUpdater(
  { app, windows }: DesktopShell,
  { stopForInstall, exitForRestart }: QuitHandling,
  versions: ProgramFolder | undefined,
): Updater {
  const feed = app.packaged ? installedFeed(app.version) : developmentFeed(app);
  const updater = createUpdater({
    ...app,
    ...(feed && {
      createFacility: (onEvent) =>
        createFeedFacility(
          {
            ...feed,
            versions,
            // The relaunch is asked for first, as nothing after the exit can be relied on to run.
            // This path doesn't go through exitForRestart, unlike the relaunch after a failed
            // install.
            async restart() {
              app.relaunch();
              await app.exit(0);
            },
          },
          onEvent,
        ),
    }),
    tempFolder: app.folders.temp,
    readSettings: readDesktopSettings,
    writeSettings: writeDesktopSettings,
    log: appendDesktopLog,
    broadcast(state) {
      // The windows are listed anew for each state, so one opened later gets the next change.
      for (const window of windows.all()) window.send(IpcChannels.UpdaterEvent, state);
    },
    exit: () => app.exit(0),
    relaunch: () => exitForRestart("failed-install"),
  });
  windows.handle(IpcChannels.UpdaterGetState, updater.getUpdaterState);
  windows.handle(IpcChannels.UpdaterCheck, updater.checkForUpdates);
  windows.handle(IpcChannels.UpdaterDownload, updater.downloadUpdate);
  // The stop is handed over as a hook and not run here, which leaves its moment to the updater.
  windows.handle(IpcChannels.UpdaterQuitAndInstall, () =>
    updater.quitAndInstallUpdate({ beforeQuit: stopForInstall }),
  );
  windows.handle(IpcChannels.UpdaterGetAutoUpdate, updater.getAutoUpdateEnabled);
  windows.handle(IpcChannels.UpdaterSetAutoUpdate, (_window, enabled: unknown) =>
    updater.setAutoUpdateEnabled(Boolean(enabled)),
  );
  return updater;
}

type Feed = Omit<FeedFacilityOptions, "versions" | "restart">;

function installedFeed(currentVersion: string): Feed | undefined {
  const feedUrl = readFeedUrl(PATHS.updateConfig);
  if (!feedUrl) return undefined;
  // The program folder is the parent of the running version's: for /opt/app/1.2.0 it is /opt/app.
  return { feedUrl, currentVersion, programFolder: dirname(PATHS.version), installed: PATHS.version };
}

/** A run from source can try everything but the installation itself. */
function developmentFeed({ folders, version }: DesktopShell["app"]): Feed | undefined {
  if (process.env[UPDATE_DEBUG_ENV] !== "1") return undefined;
  const config = join(folders.userData, "dev-app-update.yml");
  const address = process.env.ORVEK_UPDATE_FEED_URL || BUILD_UPDATE_FEED_URL;
  try {
    mkdirSync(folders.userData, { recursive: true });
    // Written anew on each such run, then read back below by the same function that reads an
    // installed program's file.
    writeFileSync(config, `provider: generic\nurl: ${address}\nupdaterCacheDirName: ${DEVELOPMENT_CACHE}\n`);
  } catch (error) {
    // A failed write is not the end: a file from an earlier run can still serve, and without one
    // there is simply no feed.
    appendDesktopLog("updater.devConfig.failed", { error: errorText(error) }, "warn");
  }
  const feedUrl = readFeedUrl(config);
  if (!feedUrl) return undefined;
  // A folder in the user's cache takes the place of the program's, and the feed names no installed
  // version.
  const programFolder = join(process.env.XDG_CACHE_HOME || join(homedir(), ".cache"), DEVELOPMENT_CACHE);
  return { feedUrl, currentVersion: comparedVersion(version), programFolder };
}

/**
 * Lets a run from source pass for another version when it's compared with the feed. 1.0.0 is
 * accepted; 1.0 is not a full semantic version, so it's logged as invalid and the real version is
 * used.
 */
function comparedVersion(version: string): string {
  const fakeVersion = process.env[UPDATE_DEBUG_CURRENT_VERSION_ENV];
  if (!fakeVersion) return version;
  const isValid = parseVersion(fakeVersion) !== null;
  appendDesktopLog(`updater.devVersionOverride${isValid ? "" : ".invalid"}`, { fakeVersion }, "warn");
  return isValid ? fakeVersion : version;
}

/** Undefined where the program was built without a feed. */
function readFeedUrl(config: string): string | undefined {
  try {
    // A pattern does instead of a YAML parser, so the key must start its line: an indented url is
    // passed over, and quotes would stay part of the value. A key with nothing after it doesn't
    // match, which counts as no feed, just like a file that can't be read.
    return /^url: *(\S+)/m.exec(readFileSync(config, "utf8"))?.[1];
  } catch {
    return undefined;
  }
}
