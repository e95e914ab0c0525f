import type { Log } from "../process/log.ts";
import type { RegistryCopy } from "./store.ts";

/** The settings that service and desktop host share. */
export interface SharedSettings {
  read(): Record<string, unknown>;
  /** Changes these keys and leaves all others as they are. */
  write(changes: Record<string, unknown>): void;
}

/** The service's own keys in the shared settings. A copy of them outlives whatever happens to that file. */
export class Registry {
  readonly #settings: SharedSettings;
  readonly #copy: RegistryCopy;

  constructor(settings: SharedSettings, copy: RegistryCopy, log: Log) {
    this.#settings = settings;
    this.#copy = copy;
    const present = settings.read();
    const lost = Object.entries(copy.all()).filter(([key]) => !Object.hasOwn(present, key));
    if (lost.length === 0) return;
    settings.write(Object.fromEntries(lost));
    log.warn({ keys: lost.map(([key]) => key) }, "settings.restored");
  }

  read(key: string): unknown {
    return this.#settings.read()[key];
  }

  write(key: string, value: unknown): void {
    this.#settings.write({ [key]: value });
    this.#copy.keep(key, value);
  }
}
