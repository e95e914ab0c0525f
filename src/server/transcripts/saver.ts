import type { StoredMessage } from "#service-api/messages.ts";
import type { Database } from "../database/database.ts";
import type { Transcript } from "./transcript.ts";

const SAVE_AFTER_MS = 250;
/** A flood is stored sooner, so that it doesn't pile up in memory. */
const TEXT_LENGTH_LIMIT = 64 * 1024;

/** Stores streamed text a few times a second, that of all conversations at once: each commit waits for the disk. */
export class TranscriptSaver {
  readonly #database: Database;
  readonly #waiting = new Map<Transcript, (error: unknown) => void>();
  #timer: NodeJS.Timeout | undefined;

  constructor(database: Database) {
    this.#database = database;
  }

  /** Has the transcript, in which this entry has changed, stored in a moment. */
  saveSoon(transcript: Transcript, changed: StoredMessage, onFailure: (error: unknown) => void): void {
    this.#waiting.set(transcript, onFailure);
    if ("content" in changed && changed.content.length >= TEXT_LENGTH_LIMIT) this.#saveWaiting();
    else this.#timer ??= setTimeout(() => this.#saveWaiting(), SAVE_AFTER_MS);
  }

  /** Stores the transcript, all that waits and what `more` writes, in one piece or not at all. */
  save(transcript?: Transcript, more?: () => void): void {
    const transcripts = new Set([...this.#waiting.keys(), ...(transcript ? [transcript] : [])]);
    const commit = this.#database.transaction(() => {
      const stored = [...transcripts].map((one) => one.write());
      more?.();
      return stored;
    });
    for (const markStored of commit()) markStored();
    this.#forgetWaiting();
  }

  #saveWaiting(): void {
    const waiting = [...this.#waiting.values()];
    try {
      this.save();
    } catch (error) {
      this.#forgetWaiting();
      for (const tellFailure of waiting) tellFailure(error);
    }
  }

  #forgetWaiting(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#waiting.clear();
  }
}
