/** macOS installs only what its own updater has accepted. This asks for that, waits for it, and minds when it's refused. */
import type { UpdaterState } from "#bridge/desktop.ts";
import type { DesktopSettings } from "../desktop-settings.ts";
import { errorText } from "../log/bounded-fields.ts";
import type { appendDesktopLog } from "../log/desktop-log.ts";
import { classifyUpdaterError } from "./rules.ts";

export const UNINSTALLABLE_MESSAGE = "update bundle cannot be installed by this build (code signature)";
const MAC_NATIVE_PREPARATION_TIMEOUT_MS = 60_000;
const MAC_NATIVE_INSTALL_READY_TIMEOUT_MS = 60_000;
const NOT_READY = "Timed out waiting for native updater readiness";

export interface NativeUpdater {
  /** Makes the system look at what has been loaded. */
  check(): void;
  onDownloaded(listener: () => void): void;
  onError(listener: (message: string) => void): void;
}

interface PreparationPorts {
  nativeUpdater: NativeUpdater;
  getState(): UpdaterState;
  setState(state: UpdaterState): void;
  fail(message: string): void;
  setInstallOnQuit(isOn: boolean): void;
  readSettings(): DesktopSettings;
  writeSettings(patch: DesktopSettings): void;
  log: typeof appendDesktopLog;
}

export function createNativePreparation(ports: PreparationPorts) {
  const { nativeUpdater, getState, setState, fail, setInstallOnQuit, readSettings, writeSettings, log } =
    ports;
  // Stays true once the system has accepted a version, through `cancel` as well; only `reset`
  // takes it back.
  let nativeInstallReady = false;
  // Set from `prepare` until the system answers, the timer runs out or `cancel` is called.
  // Installing waits on `nativeReadyWaiters` instead.
  let pendingNativeReadyVersion: string | undefined;
  let nativePreparationTimer: NodeJS.Timeout | undefined;
  let nativeReadyWaiters: PromiseWithResolvers<void>[] = [];

  nativeUpdater.onDownloaded(() => {
    nativeInstallReady = true;
    setInstallOnQuit(true);
    // Read before `cancel` empties it. After a timeout it is already undefined: the state has
    // moved on by then, and only the waiters are left to be told.
    const version = pendingNativeReadyVersion;
    cancel();
    log("updater.nativePreparation.ready", { version });
    if (version) finishPreparing(version);
    for (const waiter of nativeReadyWaiters) waiter.resolve();
    nativeReadyWaiters = [];
  });
  nativeUpdater.onError((cause) => {
    log("updater.native.error", { error: cause }, "error");
    // With no preparation pending and nobody waiting, an error changes no state; the log is all
    // that it gets.
    if (nativeReadyWaiters.length === 0 && !pendingNativeReadyVersion) return;
    const isRefused =
      classifyUpdaterError(cause, { platform: "darwin", isPackaged: true }) === "mac-unsigned";
    // Comes before `fail`, whose error state names no version: `versionInFlight` would then have
    // only the settings to go by.
    if (isRefused) retire(versionInFlight());
    cancel();
    const message = `native updater error: ${cause}`;
    fail(message);
    for (const waiter of nativeReadyWaiters) waiter.reject(new Error(message));
    nativeReadyWaiters = [];
  });

  function cancel(): void {
    clearTimeout(nativePreparationTimer);
    pendingNativeReadyVersion = undefined;
  }

  function finishPreparing(version: string): void {
    const state = getState();
    // An answer may come after the state has moved on, to an error for instance; such a state is
    // left as it is.
    if (state.status === "preparing-update" && state.version === version) {
      setState({ status: "downloaded", version });
    }
  }

  /** The system refuses it for good: it is not offered again. */
  function retire(version: string): void {
    if (!version) return;
    setInstallOnQuit(false);
    // The updater's `onDownloaded` stops at the version written here, and without a pending
    // version the next start has nothing to restore.
    writeSettings({ uninstallableUpdateVersion: version, pendingUpdateVersion: undefined });
    log("updater.install.retired", { version }, "warn");
  }

  function versionInFlight(): string {
    const state = getState();
    const isInFlight = ["preparing-update", "downloaded", "preparing-install"].includes(state.status);
    if (isInFlight && "version" in state) return state.version;
    return readSettings().pendingUpdateVersion ?? "";
  }

  return {
    isReady: () => nativeInstallReady,
    versionInFlight,

    /** Another version is offered than the one that the system may hold. */
    reset(): void {
      nativeInstallReady = false;
      cancel();
      setInstallOnQuit(false);
    },

    prepare(version: string): void {
      // Asking again for the version under way must not start its minute anew.
      if (pendingNativeReadyVersion === version) return;
      cancel();
      setInstallOnQuit(false);
      pendingNativeReadyVersion = version;
      // Silence isn't a failure: after 60 seconds the version counts as downloaded, but
      // `nativeInstallReady` stays false. So `waitUntilReady` still waits before an install, and a
      // late acceptance still counts.
      nativePreparationTimer = setTimeout(() => {
        pendingNativeReadyVersion = undefined;
        setInstallOnQuit(true);
        log("updater.nativePreparation.timedOut", { version }, "warn");
        finishPreparing(version);
      }, MAC_NATIVE_PREPARATION_TIMEOUT_MS);
      log("updater.nativePreparation.started", { version });
      // Set before `check`, since `finishPreparing` moves on only from this state, and an answer
      // could come during the call.
      setState({ status: "preparing-update", version });
      try {
        nativeUpdater.check();
        log("updater.nativePreparation.requested", { version });
      } catch (error) {
        // Otherwise the timer would still fire and switch installing on quit back on after the
        // failure.
        cancel();
        log("updater.nativePreparation.failed", { version, error: errorText(error) }, "error");
        fail(`native updater check failed: ${errorText(error)}`);
      }
    },

    async waitUntilReady(): Promise<void> {
      if (nativeInstallReady) return;
      const state = getState();
      const isKnown = state.status === "downloaded" || state.status === "preparing-install";
      setState({ status: "preparing-install", version: isKnown ? state.version : "" });
      const waiter = Promise.withResolvers<void>();
      nativeReadyWaiters.push(waiter);
      const timer = setTimeout(() => {
        // Takes out its own waiter only; others that began later keep the rest of their time.
        nativeReadyWaiters = nativeReadyWaiters.filter((other) => other !== waiter);
        setState({ status: "error", code: "unknown", message: NOT_READY });
        waiter.reject(new Error(NOT_READY));
      }, MAC_NATIVE_INSTALL_READY_TIMEOUT_MS);
      try {
        await waiter.promise;
      } finally {
        // A timer left running would put the state to error a minute after the wait began, even
        // though the system had accepted the version.
        clearTimeout(timer);
      }
    },
  };
}
