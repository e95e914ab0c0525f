import { createHash } from "node:crypto";
import { once } from "node:events";
import { connect, createServer } from "node:net";
import type { Unsubscribe } from "../port.ts";
import { Signal } from "../signal.ts";

/**
 * Lets only one process run for each folder of user data. The system keeps the name for as long as the process lives,
 * so a crash leaves nothing behind that would stop the next start.
 */
export class SingleInstance {
  readonly #name: string;
  readonly #second = new Signal<[]>();
  readonly onSecond: (listener: () => void) => Unsubscribe = this.#second.listen;

  constructor(userData: string) {
    this.#name = `\0single-instance-${createHash("sha256").update(userData).digest("hex")}`;
  }

  /** False when another process was there first; that one has been told by then. */
  async acquire(): Promise<boolean> {
    const server = createServer((caller) => {
      caller.on("error", () => undefined);
      caller.destroy();
      this.#second.emit();
    });
    try {
      await once(server.listen(this.#name), "listening");
      // The name alone must not keep the process running.
      server.unref();
      return true;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
    }
    const other = connect(this.#name);
    try {
      await once(other, "connect");
      return false;
    } catch {
      // It ended in this very moment.
      return this.acquire();
    } finally {
      other.destroy();
    }
  }
}
