import type { ServerResponse } from "node:http";
import { HEARTBEAT_MS } from "#service-api/events.ts";

/**
 * One reader of events. What it hasn't taken yet waits in the answer's own buffer; whoever sends decides by `waiting`
 * how much of that is too much.
 */
export class EventStream {
  readonly #response: ServerResponse;
  readonly #heartbeat: NodeJS.Timeout;

  constructor(response: ServerResponse, heartbeat: string) {
    this.#response = response;
    response.writeHead(200, {
      "Content-Type": "text/event-stream",
      "X-Accel-Buffering": "no",
    });
    // The reader learns only from the head that it is connected.
    response.flushHeaders();
    this.#heartbeat = setInterval(() => response.write(heartbeat), HEARTBEAT_MS);
    response.once("close", () => clearInterval(this.#heartbeat));
  }

  get isOpen(): boolean {
    return !this.#response.closed && !this.#response.writableEnded && !this.#response.destroyed;
  }

  /** Characters that the reader hasn't taken yet. */
  get waiting(): number {
    return this.#response.writableLength;
  }

  send(text: string): void {
    if (!this.isOpen) return;
    this.#heartbeat.refresh();
    this.#response.write(text);
  }

  /** Only for streams that are meant to end: readers of the others don't come back after an orderly end. */
  end(): void {
    clearInterval(this.#heartbeat);
    this.#response.end();
  }

  /** Cuts the connection, upon which a reader that still wants to listen connects again. */
  cut(): void {
    this.#response.destroy();
  }

  onDrained(listener: () => void): void {
    this.#response.once("drain", listener);
  }

  onClosed(listener: () => void): void {
    this.#response.once("close", listener);
  }
}
