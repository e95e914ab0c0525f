import type { ChildProcess } from "node:child_process";
import { errorText } from "../log/bounded-fields.ts";
import type { appendDesktopLog } from "../log/desktop-log.ts";
import { timeStartupPhase } from "../log/startup-phase.ts";
import { healthUrl, serverOrigin } from "./address.ts";
import { checkServerHealth, waitForServer } from "./health.ts";
import { type GroupEnd, groupOf, stopProcessGroup } from "./process-group.ts";
import type { RestartPolicy } from "./restart-policy.ts";

export interface SupervisorPorts {
  /** Gets everything ready for a start on this port; what it answers starts the process at once. */
  prepare(port: number): Promise<() => ChildProcess>;
  /** The port on which the process says that it listens; absent where it has no way to say so. */
  reportedPort?(child: ChildProcess): Promise<number>;
  policy: RestartPolicy;
  log: typeof appendDesktopLog;
  showError(text: string): void;
}

export type ServiceSupervisor = ReturnType<typeof createServiceSupervisor>;

/** Starts the service, starts it again when it dies, and stops it with everything that it started. */
export function createServiceSupervisor({ prepare, reportedPort, policy, log, showError }: SupervisorPorts) {
  let serverChild: ChildProcess | undefined;
  /** 0 until a service has come up once: before that, a failure is the start's, and nothing is restarted. */
  let lastKnownPort = 0;
  let restartTimer: NodeJS.Timeout | undefined;
  let givenUp = false;
  let stop: Promise<void> | undefined;
  const endings = new Map<ChildProcess, Promise<GroupEnd>>();

  async function startServer(port: number): Promise<string> {
    // The last service's agents would go on editing beside the next one's; itself, it may still hold the port.
    await Promise.all(endings.values());
    const start = await prepare(port);
    if (stop) throw new Error("The program is ending; the background service is not started any more.");

    const spawnedAt = performance.now();
    const child = start();
    const childPid = child.pid;
    const gone = new AbortController();
    let isUp = false;
    serverChild = child;
    child.on("error", (error) => gone.abort(error));
    child.on("exit", (code) => {
      log("server.exit", { code });
      console.log(`[server] exited with code ${code}`);
      if (serverChild === child) serverChild = undefined;
      end(child);
      gone.abort(new Error(`server exited before it was healthy (code ${code})`));
      // Otherwise its launch has failed, and whoever asked for that decides.
      if (isUp) scheduleRestart(code);
    });
    try {
      const listening = reportedPort
        ? await timeStartupPhase(log, "server.listeningIpc", () => reportedPort(child), { childPid })
        : port;
      const origin = serverOrigin(listening);
      await timeStartupPhase(log, "server.healthWait", () => waitForServer(healthUrl(origin), gone.signal));
      log("server.startup.summary", { childPid, spawnToHealthyMs: performance.now() - spawnedAt });
      isUp = true;
      lastKnownPort = listening;
      policy.noteHealthy();
      log("server.ready", { origin, ...(await checkServerHealth(healthUrl(origin))) });
      return origin;
    } catch (error) {
      // The next try would find its port and its database taken.
      await end(child);
      throw error;
    }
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
      if (child?.pid) {
        log("server.stop", { pid: child.pid });
        log("server.stop.done", { pid: child.pid, outcome: await end(child) });
      }
      await Promise.all(endings.values());
    })();
    return stop;
  }

  /** Ends a service and whatever it has started, which may outlive it. */
  function end(child: ChildProcess): Promise<GroupEnd> {
    const known = endings.get(child);
    if (known) return known;
    const ending = child.pid ? stopProcessGroup(groupOf(child.pid)) : Promise.resolve<GroupEnd>("exited");
    endings.set(child, ending);
    return ending;
  }

  /** A service that has just died learns it from its variables when it's started again. */
  function tell(message: object): void {
    if (serverChild?.connected) serverChild.send(message);
  }

  return { startServer, stopServer, tell };
}
