/*
 * Starts the service's process and waits for the port that it reports. A packaged service has a
 * message channel and piped output, which is copied to this process's own streams and to the log.
 * One from source writes straight to the terminal and can't report, so waiting for its port would
 * only run into the time limit or its exit.
 */
import { type ChildProcess, spawn } from "node:child_process";
import type { ListeningMessage } from "#harness-contract/builtin-settings.ts";
import { BUILD_COMMIT, PACKAGED, PATHS, RUN_AS_SCRIPT_VARIABLE, SKILL_MARKET_URL } from "../build.ts";
import { errorText } from "../log/bounded-fields.ts";
import { appendDesktopLog, serverStdoutLogStream, startupId } from "../log/desktop-log.ts";
import { CRASH_REPORT_FLAGS } from "../recovery/crash-reporter.ts";

export const TURN_INACTIVITY_MS = 600_000;
const LISTENING_MESSAGE_TIMEOUT_MS = 15_000;

/** Starts the service as the leader of a process group of its own, so that a stop reaches all that it started. */
export function spawnService(port: number, settings: string, isFirstStart: boolean): ChildProcess {
  const flags = PACKAGED ? CRASH_REPORT_FLAGS : [];
  // Flags for the runtime must stand before the script; what follows it reaches the service as its
  // own arguments.
  const child = spawn(process.execPath, [...flags, PATHS.serviceEntry, "--settings", settings], {
    detached: true,
    env: PACKAGED ? packagedEnvironment(port, isFirstStart) : developmentEnvironment(port),
    // From source everything shows on the terminal, and there is no channel to report on.
    stdio: PACKAGED ? ["ignore", "pipe", "pipe", "ipc"] : ["ignore", "inherit", "inherit"],
  });
  child.on("spawn", () => appendDesktopLog("server.process.spawned", { childPid: child.pid }));
  // An error event that nobody listens to would be thrown in this process, so a failed spawn needs
  // a listener from the start.
  child.on("error", (error) => appendDesktopLog("server.spawn.error", { error: errorText(error) }, "error"));
  for (const stream of ["stdout", "stderr"] as const) {
    // Both streams are null when the output is inherited, and then nothing is copied.
    child[stream]?.on("data", (chunk: Buffer) => {
      process[stream].write(`[server] ${chunk}`);
      serverStdoutLogStream.write(chunk);
    });
  }
  return child;
}

function packagedEnvironment(port: number, isFirstStart: boolean): NodeJS.ProcessEnv {
  // Inherited variables come first, so that the ones set below win over any of the same name.
  return {
    ...process.env,
    [RUN_AS_SCRIPT_VARIABLE]: "1",
    PORT: String(port),
    ORVEK_BUILD_COMMIT: BUILD_COMMIT,
    ORVEK_STARTUP_ID: startupId,
    ACP_TURN_INACTIVITY_MS: String(TURN_INACTIVITY_MS),
    ORVEK_NATIVE_BINDING: PATHS.nativeBinding,
    ORVEK_FIRST_START: isFirstStart ? "1" : "",
    ORVEK_SKILL_MARKET_URL: SKILL_MARKET_URL,
  };
}

function developmentEnvironment(port: number): NodeJS.ProcessEnv {
  // The order differs from the packaged one on purpose: a developer's own ACP_TURN_INACTIVITY_MS
  // replaces the default, but PORT comes last and can't be replaced.
  return { ACP_TURN_INACTIVITY_MS: String(TURN_INACTIVITY_MS), ...process.env, PORT: String(port) };
}

/** The port on which the service says that it listens. */
export function waitForListeningPort(
  child: ChildProcess,
  limitMs = LISTENING_MESSAGE_TIMEOUT_MS,
): Promise<number> {
  return new Promise((resolve, reject) => {
    const onMessage = (message: unknown) => {
      // Null can't be destructured, so it's read as an empty object; messages of other types are
      // passed over and the wait goes on.
      const { type, port } = (message ?? {}) as Partial<ListeningMessage>;
      if (type === "listening" && typeof port === "number") settle(() => resolve(port));
    };
    const onExit = (code: number | null) =>
      settle(() => reject(new Error(`server exited before listening (code ${code})`)));
    const onError = (error: Error) => settle(() => reject(error));
    const timer = setTimeout(
      () => settle(() => reject(new Error(`server did not report listening port within ${limitMs}ms`))),
      limitMs,
    );
    // The first outcome wins: timer and listeners are gone before the promise settles, so a later
    // exit no longer matters here. The callbacks above may name this constant early because none
    // of them runs before it is set.
    const settle = (outcome: () => void) => {
      clearTimeout(timer);
      child.off("message", onMessage).off("exit", onExit).off("error", onError);
      outcome();
    };
    child.on("message", onMessage).on("exit", onExit).on("error", onError);
  });
}
