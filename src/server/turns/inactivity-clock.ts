/** Watches how long an agent says nothing. It stands still while the agent waits for somebody else. */
export class InactivityClock {
  readonly #limitMs: number;
  readonly #onSilence: () => void;
  #timer: NodeJS.Timeout | undefined;
  #pauses = 0;

  constructor(limitMs: number, onSilence: () => void) {
    this.#limitMs = limitMs;
    this.#onSilence = onSilence;
    this.#start();
  }

  touch(): void {
    this.#timer?.refresh();
  }

  /** The clock goes on when everybody who has stopped it has called what this returns. */
  pause(): () => void {
    this.#pauses += 1;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    let isPaused = true;
    return () => {
      if (!isPaused) return;
      isPaused = false;
      this.#pauses -= 1;
      if (this.#pauses === 0) this.#start();
    };
  }

  stop(): void {
    this.pause();
  }

  #start(): void {
    this.#timer = setTimeout(this.#onSilence, this.#limitMs);
  }
}
