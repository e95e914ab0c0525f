import type { KeptMessage } from "#harness-contract/builtin-settings.ts";
import { PACKAGED, PATHS } from "../build.ts";
import { ensurePackagedResourcesTrusted } from "../integrity/packaged-resources.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";
import { timeStartupPhase } from "../log/startup-phase.ts";
import {
  ensureLoopbackBypassesProxy,
  healthUrl,
  type PortReservation,
  reservePort,
  resolveRequestedPort,
  serverOrigin,
} from "./address.ts";
import { buildBuiltinSettings } from "./builtin-settings.ts";
import { checkServerHealth } from "./health.ts";
import { spawnService, TURN_INACTIVITY_MS, waitForListeningPort } from "./launch.ts";
import { createRestartPolicy } from "./restart-policy.ts";
import { createServiceSupervisor } from "./supervisor.ts";

export type BackgroundService = ReturnType<typeof createBackgroundService>;

const RESTARTS = { baseDelayMs: 1000, maxDelayMs: 30_000, maxAttempts: 5, healthyResetMs: 60_000 };

/** The background service as the host sees it: an address, fixed before the first window, and a process behind it. */
export function createBackgroundService(
  showError: (text: string) => void,
  /** Whether this version is still being tried. */
  isFirstStart: () => boolean,
) {
  let reservation: PortReservation | undefined;
  const supervisor = createServiceSupervisor({
    prepare,
    reportedPort: PACKAGED ? waitForListeningPort : undefined,
    policy: createRestartPolicy(RESTARTS),
    log: appendDesktopLog,
    showError,
  });

  async function prepare(port: number) {
    await ensurePackagedResourcesTrusted();
    appendDesktopLog("server.spawn", {
      packaged: PACKAGED,
      serverEntry: PATHS.serviceEntry,
      nativeBinding: PATHS.nativeBinding ?? null,
      inactivityTimeoutMs: TURN_INACTIVITY_MS,
    });
    const settings = await timeStartupPhase(appendDesktopLog, "server.builtinSettings", () =>
      JSON.stringify(buildBuiltinSettings()),
    );
    // Nothing stands between the two: whatever takes the port meanwhile keeps the service from starting.
    await reservation?.release();
    reservation = undefined;
    return () => spawnService(port, settings, isFirstStart());
  }

  return {
    /** The address that pages are told, before anything answers there. */
    async reserveApiBase(): Promise<string> {
      ensureLoopbackBypassesProxy();
      const requested = resolveRequestedPort();
      if (requested) return serverOrigin(requested);
      reservation = await reservePort();
      return serverOrigin(reservation.port);
    },

    /** Answers the address of a healthy service: one that already runs on a port that was asked for, or a new one. */
    async ensureServer(): Promise<string> {
      ensureLoopbackBypassesProxy();
      const port = reservation?.port ?? resolveRequestedPort();
      appendDesktopLog("server.ensure.start", {
        packaged: PACKAGED,
        requestedPort: port,
        reserved: Boolean(reservation),
        pid: process.pid,
        noProxy: process.env.NO_PROXY ?? null,
      });
      if (port && !reservation) {
        const health = await checkServerHealth(healthUrl(serverOrigin(port)));
        appendDesktopLog("server.health.initial", { ...health });
        if (health.ok) {
          appendDesktopLog("server.reuse", { reason: "health_ok" });
          return serverOrigin(port);
        }
      }
      return supervisor.startServer(port);
    },

    /** This version stays, whatever it has done to the data. */
    keepVersion: () => supervisor.tell({ type: "kept" } satisfies KeptMessage),
    stopServer: supervisor.stopServer,
  };
}
