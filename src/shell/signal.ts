import type { Unsubscribe } from "./port.ts";

/** Something that happens, and those who want to hear of it. */
export class Signal<Event extends unknown[]> {
  #listeners = new Set<(...event: Event) => void>();

  readonly listen = (listener: (...event: Event) => void): Unsubscribe => {
    // Each call subscribes anew, also with a listener that is already there.
    const own = (...event: Event) => listener(...event);
    this.#listeners.add(own);
    return () => this.#listeners.delete(own);
  };

  emit(...event: Event): void {
    for (const listener of [...this.#listeners]) {
      try {
        listener(...event);
      } catch (error) {
        // One that fails must not keep the others from hearing; the process still learns of it.
        setImmediate(() => {
          throw error;
        });
      }
    }
  }
}
