import { fork } from "node:child_process";
import { threadScript } from "../build.ts";
import type { LoadRequest } from "./load-update.ts";
import type { ProgramFolder } from "./program-folder.ts";

/** What looks for a new version, loads it, and puts it in the place of the old one. */
export interface UpdaterFacility {
  /** These two tell by events what they have found, and also how they have failed. */
  check(): Promise<void>;
  download(): Promise<void>;
  /** Whether the next start takes what has been loaded. */
  setInstallOnQuit(isOn: boolean): void;
  /** Ends the program and starts the new version. */
  quitAndInstall(): Promise<void>;
}

export type FacilityEvent =
  | { type: "checking" }
  | { type: "not-available" }
  | { type: "available"; version: string; releaseNotes?: string }
  | { type: "progress"; percent: number; bytesPerSecond: number; transferred: number; total: number }
  | { type: "downloaded"; version: string }
  | { type: "error"; message: string };

export interface FeedFacilityOptions extends Omit<LoadRequest, "operation"> {
  /** Absent where the program runs from source: then a version is loaded and proved, but can't take its place. */
  versions: ProgramFolder | undefined;
  restart(): Promise<void>;
}

/** Updates a program that lies in a folder of its own, from a feed of files. */
export function createFeedFacility(
  { versions, restart, ...request }: FeedFacilityOptions,
  onEvent: (event: FacilityEvent) => void,
): UpdaterFacility {
  let loaded: string | undefined;

  function run(operation: LoadRequest["operation"]): Promise<void> {
    return new Promise((resolve, reject) => {
      const loader = fork(threadScript("updater/load-update"), [JSON.stringify({ operation, ...request })], {
        env: { ...process.env, NODE_USE_ENV_PROXY: "1" },
      });
      let hasEnded = false;
      const fail = (message: string) => {
        if (!hasEnded) onEvent({ type: "error", message });
        hasEnded = true;
        reject(new Error(message));
      };
      loader.on("message", (event: FacilityEvent) => {
        if (event.type === "error") fail(event.message);
        else if (event.type === "downloaded" && !versions) {
          fail(`could not locate update bundle: version ${event.version} needs an installed program`);
        } else {
          hasEnded ||= event.type !== "progress";
          if (event.type === "downloaded") loaded = event.version;
          onEvent(event);
        }
      });
      loader.on("error", (error) => fail(error.message));
      // Later than its exit, when all that it has said is here.
      loader.on("disconnect", () => {
        if (!hasEnded) fail("The process that loads updates has ended early.");
        resolve();
      });
    });
  }

  return {
    check() {
      onEvent({ type: "checking" });
      return run("check");
    },
    download: () => run("download"),
    setInstallOnQuit(isOn) {
      if (!versions) return;
      if (isOn && loaded) versions.startNext(loaded);
      else versions.startThisVersionNext();
    },
    async quitAndInstall() {
      if (!loaded || !versions) throw new Error("No update has been loaded.");
      versions.startNext(loaded);
      await restart();
    },
  };
}
