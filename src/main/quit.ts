import type { DesktopShell } from "#shell/port.ts";
import { serializeError } from "./log/bounded-fields.ts";
import { appendDesktopLog } from "./log/desktop-log.ts";

const START_FAILED = 1;

export type RestartReason =
  "user-requested" | "early-startup-gpu-crash" | "gpu-crash-loop" | "failed-install";

export type QuitHandling = ReturnType<typeof installQuitHandling>;

/** However the program ends, the service has been stopped before. */
export function installQuitHandling({ app }: Pick<DesktopShell, "app">, stopServer: () => Promise<void>) {
  let serverStopState: "idle" | "stopping" | "done" = "idle";

  async function stopThenMarkDone(): Promise<void> {
    serverStopState = "stopping";
    try {
      await stopServer();
    } catch (error) {
      // What can't be stopped must not keep the program from ending.
      appendDesktopLog("server.stop.failed", { error: serializeError(error) }, "error");
    }
    serverStopState = "done";
  }

  app.onAllWindowsClosed(() => {
    if (app.platform !== "darwin") app.quit();
  });
  app.onBeforeQuit((quit) => {
    if (serverStopState === "done") return;
    quit.hold();
    if (serverStopState === "stopping") return;
    appendDesktopLog("app.beforeQuit");
    stopThenMarkDone().then(app.quit);
  });

  return {
    isEnding: () => serverStopState !== "idle",

    /** Whoever calls it ends the program next. */
    async stopForInstall(): Promise<void> {
      await stopServer();
      serverStopState = "done";
    },

    /** This version can't start; the launcher sees it by the exit code, and starts the one before. */
    async giveWay(): Promise<never> {
      await stopThenMarkDone();
      return app.exit(START_FAILED);
    },

    async exitForRestart(reason: RestartReason): Promise<never> {
      appendDesktopLog("app.restart.exit", { reason, relaunch: app.packaged });
      await stopThenMarkDone();
      if (app.packaged) app.relaunch();
      return app.exit(0);
    },
  };
}
