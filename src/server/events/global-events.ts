import type { GlobalEvents } from "#service-api/events.ts";
import type { EventStream } from "../http/event-stream.ts";

const COMMENT = ":\n";
/** A window that sleeps this long catches up by loading its lists again. */
const WAITING_LIMIT = 1024 * 1024;

export { COMMENT as GLOBAL_HEARTBEAT };

/** Tells every window what happens in any conversation. */
export class GlobalEventHub {
  readonly #streams = new Set<EventStream>();

  add(stream: EventStream): void {
    this.#streams.add(stream);
    stream.onClosed(() => this.#streams.delete(stream));
  }

  send<Name extends keyof GlobalEvents>(name: Name, payload: GlobalEvents[Name]): void {
    const text = `event: ${name}\ndata: ${JSON.stringify(payload)}\n\n`;
    for (const stream of this.#streams) {
      stream.send(text);
      if (stream.waiting > WAITING_LIMIT) stream.cut();
    }
  }
}
