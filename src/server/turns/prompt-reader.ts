import type { EventStream } from "../http/event-stream.ts";

const HOLD_ABOVE = 256 * 1024;
const PATIENCE_MS = 30_000;

/**
 * The window that has sent the prompt. It never connects again, so nothing may be dropped while it still reads: the agent
 * is held back until it has caught up. Only a reader that takes nothing at all is given up.
 */
export class PromptReader {
  readonly #stream: EventStream;
  readonly #hold: (held: boolean) => void;
  #patience: NodeJS.Timeout | undefined;

  constructor(stream: EventStream, hold: (held: boolean) => void) {
    this.#stream = stream;
    this.#hold = hold;
    stream.onClosed(() => this.#goOn());
  }

  send(text: string): void {
    this.#stream.send(text);
    if (this.#patience || this.#stream.waiting < HOLD_ABOVE || !this.#stream.isOpen) return;
    this.#patience = setTimeout(() => this.#stream.cut(), PATIENCE_MS);
    this.#hold(true);
    this.#stream.onDrained(() => this.#goOn());
  }

  end(): void {
    this.#stream.end();
  }

  #goOn(): void {
    if (!this.#patience) return;
    clearTimeout(this.#patience);
    this.#patience = undefined;
    this.#hold(false);
  }
}
