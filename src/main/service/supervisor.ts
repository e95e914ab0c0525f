import type { ChildProcess } from "node:child_process";
import { errorText } from "../log/bounded-fields.ts";
import type { appendDesktopLog } from "../log/desktop-log.ts";
import { timeStartupPhase } from "../log/startup-phase.ts";
import { healthUrl, serverOrigin } from "./address.ts";
import { checkServerHealth, waitForServer } from "./health.ts";
import { groupOf, stopProcessGroup } from "./process-group.ts";
import type { RestartPolicy } from "./restart-policy.ts";

export interface SupervisorPorts {
  /** Starts the service's process; called anew for every start. */
  spawn(port: number): Promise<ChildProcess>;
  /** The port on which the process says that it listens; absent where it has no way to say so. */
  reportedPort?(child: ChildProcess): Promise<number>;
  policy: RestartPolicy;
  log: typeof appendDesktopLog;
  showError(text: string): void;
}

export type ServiceSupervisor = ReturnType<typeof createServiceSupervisor>;

/** Starts the service, starts it again when it dies, and stops it with everything that it started. */
export function createServiceSupervisor({ spawn, reportedPort, policy, log, showError }: SupervisorPorts) {
  let serverChild: ChildProcess | undefined;
  /** 0 until a service has come up once: before that, a failure is the start's, and nothing is restarted. */
  let lastKnownPort = 0;
  let restartTimer: NodeJS.Timeout | undefined;
  let givenUp = false;
  let launching: Promise<unknown> | undefined;
  /** The process that has come up; the end of another one is the failure of its launch. */
  let healthyChild: ChildProcess | undefined;
  let stop: Promise<void> | undefined;

  async function startServer(port: number): Promise<string> {
    const launch = launchServer(port);
    launching = launch.catch(() => undefined);
    return launch;
  }

  async function launchServer(port: number): Promise<string> {
    refuseWhenStopping();
    const spawnedAt = performance.now();
    const child = await spawn(port);
    serverChild = child;
    const ended = new AbortController();
    child.on("exit", (code) => {
      ended.abort(new Error(`server exited before it was healthy (code ${code})`));
      onExit(child, code);
    });
    try {
      // A stop that began while the process was being made must not miss it.
      refuseWhenStopping();
      const childPid = child.pid;
      const listening = reportedPort
        ? await timeStartupPhase(log, "server.listeningIpc", () => reportedPort(child), { childPid })
        : port;
      const origin = serverOrigin(listening);
      await timeStartupPhase(log, "server.healthWait", () => waitForServer(healthUrl(origin), ended.signal));
      log("server.startup.summary", { childPid, spawnToHealthyMs: performance.now() - spawnedAt });
      lastKnownPort = listening;
      healthyChild = child;
      policy.noteHealthy();
      log("server.ready", { origin, ...(await checkServerHealth(healthUrl(origin))) });
      return origin;
    } catch (error) {
      // The next try would find its port and its database taken.
      await end(child);
      throw error;
    }
  }

  function refuseWhenStopping(): void {
    if (stop) throw new Error("The program is ending; the background service is not started any more.");
  }

  function onExit(child: ChildProcess, code: number | null): void {
    log("server.exit", { code });
    console.log(`[server] exited with code ${code}`);
    if (serverChild === child) serverChild = undefined;
    // Its agents live on in the group, and would go on editing beside those of the next service.
    if (child.pid && !stop) groupOf(child.pid).signal("SIGKILL");
    if (healthyChild === child) scheduleRestart(code);
  }

  function scheduleRestart(exitCode: number | null): void {
    if (stop || givenUp || restartTimer || lastKnownPort === 0 || exitCode === 0) return;
    const delayMs = policy.nextDelayMs();
    if (delayMs === null) {
      givenUp = true;
      log("server.restart.giveup", { exitCode }, "error");
      showError("The background service crashed repeatedly. Please restart the app.");
      return;
    }
    log("server.restart.scheduled", { exitCode, delayMs, port: lastKnownPort });
    restartTimer = setTimeout(restart, delayMs);
  }

  async function restart(): Promise<void> {
    restartTimer = undefined;
    if (stop) return;
    log("server.restart.attempt", { port: lastKnownPort });
    try {
      log("server.restart.ok", { origin: await startServer(lastKnownPort) });
    } catch (error) {
      log("server.restart.failed", { error: errorText(error) }, "warn");
      scheduleRestart(null);
    }
  }

  /** Whoever asks while a stop is under way waits for the same one. */
  function stopServer(): Promise<void> {
    stop ??= (async () => {
      clearTimeout(restartTimer);
      const child = serverChild;
      serverChild = undefined;
      if (child) await end(child);
      // A launch that was under way ends its own process.
      await launching;
    })();
    return stop;
  }

  async function end(child: ChildProcess): Promise<void> {
    const { pid } = child;
    if (!pid) return;
    log("server.stop", { pid });
    log("server.stop.done", { pid, outcome: await stopProcessGroup(groupOf(pid)) });
  }

  return { startServer, stopServer };
}
