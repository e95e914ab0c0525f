import { once } from "node:events";
import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as pause } from "node:timers/promises";
import { createAdaptorServer } from "@hono/node-server";
import type { Hono } from "hono";

const HOST = "127.0.0.1";
/** An old service may still be ending. */
const PORT_WAIT_MS = 5000;
const PORT_RETRY_MS = 100;
const KEEP_ALIVE_MS = 60_000;

export interface Listener {
  port: number;
  /** Cuts every connection that is still open. */
  close(): Promise<void>;
}

// biome-ignore lint/suspicious/noExplicitAny: the listener serves an app whatever its routes know.
export async function listen(app: Hono<any>, port: number): Promise<Listener> {
  const server = createAdaptorServer({
    fetch: app.fetch,
    // Other libraries in this process use the originals.
    overrideGlobalObjects: false,
    // Tools called by agents and uploads may take longer than any limit that would still be one.
    serverOptions: { requestTimeout: 0, keepAliveTimeout: KEEP_ALIVE_MS },
  }) as Server;
  const deadline = Date.now() + PORT_WAIT_MS;
  while (!(await tryPort(server, port))) {
    if (Date.now() > deadline) {
      throw new Error(`Another program uses the port ${port}. End it and start again.`);
    }
    await pause(PORT_RETRY_MS);
  }
  return {
    port: (server.address() as AddressInfo).port,
    close: () =>
      new Promise((done) => {
        server.close(() => done());
        server.closeAllConnections();
      }),
  };
}

async function tryPort(server: Server, port: number): Promise<boolean> {
  server.listen({ port, host: HOST });
  try {
    await once(server, "listening");
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EADDRINUSE") return false;
    throw error;
  }
}
