import { createServer } from "node:net";
import { DEFAULT_SERVICE_PORT } from "#service-api/origins.ts";
import { PACKAGED } from "../build.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";

const LOOPBACK = ["127.0.0.1", "localhost", "::1"];

export function serverOrigin(port: number): string {
  return `http://127.0.0.1:${port}`;
}

export function healthUrl(origin: string): string {
  return `${origin}/api/health`;
}

/** The port that somebody asked for, or 0: then any free one will do. */
export function resolveRequestedPort(env = process.env, packaged = PACKAGED): number {
  const port = Number(env.ORVEK_SERVER_PORT || Number.NaN);
  if (Number.isInteger(port) && port > 0) return port;
  return packaged ? 0 : DEFAULT_SERVICE_PORT;
}

export interface PortReservation {
  port: number;
  release(): Promise<void>;
}

/** Holds a free port, so that pages can be told the service's address before there is a service. */
export async function reservePort(): Promise<PortReservation> {
  const holder = createServer();
  await new Promise<void>((resolve, reject) => {
    holder.once("error", reject);
    holder.listen({ host: "127.0.0.1", port: 0, exclusive: true }, resolve);
  });
  holder.unref();
  const address = holder.address();
  if (typeof address !== "object" || address === null) {
    holder.close();
    throw new Error("failed to reserve an ephemeral port: no numeric address");
  }
  const { port } = address;
  appendDesktopLog("server.port.reserved", { port });
  let released: Promise<void> | undefined;
  return {
    port,
    release() {
      released ??= new Promise((resolve) => {
        holder.close(() => {
          appendDesktopLog("server.port.released", { port });
          resolve();
        });
      });
      return released;
    },
  };
}

/** Whatever proxy the user has, programs on this machine reach each other without it. */
export function ensureLoopbackBypassesProxy(env: NodeJS.ProcessEnv = process.env): void {
  for (const name of ["NO_PROXY", "no_proxy"]) {
    const entries = (env[name] ?? "").split(",").map((entry) => entry.trim());
    env[name] = [...new Set([...entries.filter(Boolean), ...LOOPBACK])].join(",");
  }
}
