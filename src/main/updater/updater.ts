/** Decides when to look for updates, when to load them and when to install them, and tells every window how it stands. */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { UpdaterState } from "#bridge/desktop.ts";
import type { DesktopSettings } from "../desktop-settings.ts";
import { errorText } from "../log/bounded-fields.ts";
import type { appendDesktopLog } from "../log/desktop-log.ts";
import type { FacilityEvent, UpdaterFacility } from "./facility.ts";
import { createNativePreparation, type NativeUpdater, UNINSTALLABLE_MESSAGE } from "./native-preparation.ts";
import {
  classifyUpdaterError,
  isCheckAllowed,
  isDownloadAllowed,
  isInstallAllowed,
  resolveAutoUpdateEnabled,
  resolvePendingUpdateAction,
  resolveToggleOnAction,
  shouldAutoDownloadOnAvailable,
  UPDATE_CHECK_INTERVAL_MS,
} from "./rules.ts";

const DARWIN_EXIT_FALLBACK_DELAY_MS = 1000;

export interface UpdaterPorts {
  version: string;
  packaged: boolean;
  platform: NodeJS.Platform;
  /** Absent where there is nothing to update from: then every operation does nothing. */
  createFacility?(onEvent: (event: FacilityEvent) => void): UpdaterFacility;
  /** On macOS the system has to accept a loaded version before it can be installed. */
  nativeUpdater?: NativeUpdater;
  readSettings(): DesktopSettings;
  writeSettings(patch: DesktopSettings): void;
  log: typeof appendDesktopLog;
  broadcast(state: UpdaterState): void;
  /** Ends the program at once. */
  exit(): void;
  /** Starts the program again, which has lost its service to an install that failed. */
  relaunch(): Promise<unknown>;
  tempFolder: string;
}

export type Updater = ReturnType<typeof createUpdater>;

/**
 * Events of the facility come in through `onFacilityEvent`, become a state, and go out to the
 * windows by `setState`. The operations read that state to decide whether they may begin, so a
 * state must be set before the operation that depends on it is called.
 */
export function createUpdater(ports: UpdaterPorts) {
  const { version, packaged, platform, readSettings, writeSettings, log, broadcast } = ports;
  let state: UpdaterState = { status: "idle" };
  // Set only after a check that succeeded, and kept in memory only: after a start or a failed
  // first check, switching automatic updates on looks at once.
  let lastCheckedAt: number | undefined;
  let checkTimer: NodeJS.Timeout | undefined;
  const facility = ports.createFacility?.(onFacilityEvent);
  const setInstallOnQuit = (isOn: boolean) => facility?.setInstallOnQuit(isOn);
  const native =
    facility && ports.nativeUpdater
      ? createNativePreparation({
          nativeUpdater: ports.nativeUpdater,
          // A function, since `setState` replaces the object and a copy handed over here would
          // grow old.
          getState: () => state,
          setState,
          fail,
          setInstallOnQuit,
          readSettings,
          writeSettings,
          log,
        })
      : undefined;

  function setState(next: UpdaterState): void {
    state = next;
    log("updater.state", { ...next });
    broadcast(next);
  }

  function fail(message: string): void {
    const code = classifyUpdaterError(message, { platform, isPackaged: packaged });
    setState({ status: "error", code, message });
  }

  function onFacilityEvent(event: FacilityEvent): void {
    switch (event.type) {
      case "checking":
        setState({ status: "checking" });
        break;
      case "not-available":
        setState({ status: "not-available", checkedAt: Date.now() });
        break;
      case "available":
        onAvailable(event);
        break;
      case "progress": {
        const { type: _, ...progress } = event;
        // Progress names no version, so it is carried over: from "available" at the first event,
        // from "downloading" at the later ones.
        const known = state.status === "available" || state.status === "downloading" ? state.version : "";
        setState({ status: "downloading", version: known, progress });
        break;
      }
      case "downloaded":
        onDownloaded(event.version);
        break;
      case "error":
        fail(event.message);
        break;
    }
  }

  function onAvailable({ version: offered, releaseNotes }: FacilityEvent & { type: "available" }): void {
    // What the system accepted earlier says nothing about the version offered now.
    native?.reset();
    // Without a native updater, a version that was refused after its trial is stopped here, before
    // it is loaded again. With one, the same setting is looked at in `onDownloaded`.
    if (!native && readSettings().uninstallableUpdateVersion === offered) {
      const message = `version ${offered} has not come up on this machine`;
      setState({ status: "error", code: "did-not-start", message });
      return;
    }
    setState({ status: "available", version: offered, ...(releaseNotes !== undefined && { releaseNotes }) });
    // Follows `setState`, because `downloadUpdate` begins only from "available". The check may
    // still be running then; the two are joined separately and don't block each other.
    if (shouldAutoDownloadOnAvailable(readSettings().autoUpdate)) void downloadUpdate();
  }

  function onDownloaded(loaded: string): void {
    if (readSettings().uninstallableUpdateVersion === loaded) {
      setInstallOnQuit(false);
      setState({ status: "error", code: "mac-unsigned", message: UNINSTALLABLE_MESSAGE });
      return;
    }
    // Outlives this run: the next `start` compares it with the running version to clear it or to
    // look at the feed again.
    writeSettings({ pendingUpdateVersion: loaded });
    if (native && !native.isReady()) {
      native.prepare(loaded);
    } else {
      setInstallOnQuit(true);
      setState({ status: "downloaded", version: loaded });
    }
  }

  const check = joined(async () => {
    try {
      await facility?.check();
      lastCheckedAt = Date.now();
    } catch (error) {
      // Goes no further than the log: the feed facility also sends an error event for the same
      // failure, and that sets the state. `lastCheckedAt` stays as it was.
      log("updater.check.failed", { error: errorText(error) }, "warn");
    }
  });
  const download = joined(async () => {
    try {
      await facility?.download();
    } catch (error) {
      log("updater.download.failed", { error: errorText(error) }, "warn");
    }
  });
  const install = joined(async (beforeQuit: () => Promise<void>) => {
    log("updater.install.requested", {
      version: native?.versionInFlight() ?? ("version" in state ? state.version : ""),
      nativeInstallReady: native?.isReady() ?? true,
    });
    // Before `beforeQuit`, so that a refusal or a timeout here ends the install while the service
    // still runs.
    await native?.waitUntilReady();
    try {
      await beforeQuit();
    } catch (error) {
      // `waitUntilReady` leaves this state behind when it had to wait. Back at "downloaded", the
      // install can be asked for again; where there was no wait, the state never left it.
      if (state.status === "preparing-install") {
        log("updater.install.failed", { error: errorText(error) }, "error");
        setState({ status: "downloaded", version: state.version });
      }
      throw error;
    }
    // After `beforeQuit`, so an install that is called off there leaves the working folder alone.
    if (platform === "win32") leaveProgramFolder();
    log("updater.quitAndInstall");
    try {
      await facility?.quitAndInstall();
    } catch (error) {
      // Without its service the program is of no use any more.
      log("updater.install.failed", { error: errorText(error) }, "error");
      await ports.relaunch();
    }
    // Ends the process if it is still here a second after the steps above.
    if (platform === "darwin") setTimeout(ports.exit, DARWIN_EXIT_FALLBACK_DELAY_MS);
  });

  /** Windows replaces no folder in which a program works. */
  function leaveProgramFolder(): void {
    try {
      const folder = join(ports.tempFolder, "orvek-updater-cwd");
      mkdirSync(folder, { recursive: true });
      process.chdir(folder);
    } catch (error) {
      // A failed move doesn't stop the install, which goes on from the old working folder.
      log("updater.cwdMove.failed", { error: errorText(error) }, "warn");
    }
  }

  async function checkForUpdates(): Promise<void> {
    // During a check the state is "checking", which `isCheckAllowed` refuses. Asking `isRunning`
    // first lets a second caller wait for that check instead of returning at once.
    if (facility && (check.isRunning() || isCheckAllowed(state.status))) await check.run();
  }

  async function downloadUpdate(): Promise<void> {
    if (facility && (download.isRunning() || isDownloadAllowed(state.status))) await download.run();
  }

  function getAutoUpdateEnabled(): boolean {
    return resolveAutoUpdateEnabled(readSettings().autoUpdate);
  }

  function syncCheckTimer(isOn: boolean): void {
    if (!isOn) {
      clearInterval(checkTimer);
      checkTimer = undefined;
    } else {
      // `start` and `setAutoUpdateEnabled` can both switch it on; a timer that exists is kept, so
      // there is never a second one. The setting is read anew at each beat.
      checkTimer ??= setInterval(() => {
        if (getAutoUpdateEnabled()) void checkForUpdates();
      }, UPDATE_CHECK_INTERVAL_MS);
    }
  }

  return {
    isActive: facility !== undefined,
    getUpdaterState: () => state,
    checkForUpdates,
    downloadUpdate,
    getAutoUpdateEnabled,

    /** Stops the service, ends the program, and starts the new version. */
    async quitAndInstallUpdate({ beforeQuit }: { beforeQuit(): Promise<void> }): Promise<void> {
      // A caller who joins a running install waits for it, but its own `beforeQuit` is not called.
      if (facility && (install.isRunning() || isInstallAllowed(state.status))) await install.run(beforeQuit);
    },

    setAutoUpdateEnabled(enabled: boolean): void {
      // Stored even without a facility, so the choice holds for a later run that has one.
      writeSettings({ autoUpdate: enabled });
      log("updater.autoUpdate.changed", { enabled });
      if (!facility) return;
      syncCheckTimer(enabled);
      if (!enabled) return;
      // Switched on an hour after the last check, with nothing on offer, this gives "none", and a
      // newly set timer looks four hours from now.
      const action = resolveToggleOnAction(state.status, lastCheckedAt, Date.now(), UPDATE_CHECK_INTERVAL_MS);
      if (action === "download") void downloadUpdate();
      if (action === "check") void checkForUpdates();
    },

    /** The first look at the feed, and the beginning of the later ones. */
    start(): void {
      if (!facility) return;
      const action = resolvePendingUpdateAction(readSettings().pendingUpdateVersion, version);
      if (action === "clear") writeSettings({ pendingUpdateVersion: undefined });
      const isOn = getAutoUpdateEnabled();
      // A pending version is looked for even with automatic updates off, but `onAvailable` then
      // only shows it and doesn't load it.
      if (action === "restore" || isOn) void checkForUpdates();
      syncCheckTimer(isOn);
    },

    // Ends only the regular checks; a check or download under way runs to its end.
    stop: () => syncCheckTimer(false),
  };
}

/** Whoever asks for something that is under way waits for the same run of it. */
function joined<Args extends unknown[]>(work: (...args: Args) => Promise<void>) {
  let running: Promise<void> | undefined;
  return {
    isRunning: () => running !== undefined,
    run(...args: Args): Promise<void> {
      // Arguments count only for the call that starts the work. `finally` clears `running` after a
      // failure too, so the next call begins afresh instead of getting the old rejection.
      running ??= work(...args).finally(() => {
        running = undefined;
      });
      return running;
    },
  };
}
