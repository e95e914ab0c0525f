import { closeSync, fstatSync, mkdirSync, openSync, readdirSync, rmSync, write, writeSync } from "node:fs";
import { join } from "node:path";
import { Writable } from "node:stream";
import { promisify } from "node:util";

const writeLater = promisify(write);

const MAX_LOG_FILE_SIZE = 5 * 1024 * 1024;
/** Older files kept beside the current one. */
const MAX_ROTATED_FILES = 1;

/** A log in numbered files ("desktop.1.log", "desktop.2.log", …): a full one is followed by the next. */
export class RollingFile {
  #folder: string;
  #name: string;
  #number = 0;
  #file: number | undefined;
  #size = 0;

  /** Touches the disk only when there is something to write. */
  constructor(folder: string, name: string) {
    this.#folder = folder;
    this.#name = name;
  }

  /** The text is in the file when this returns. */
  append(text: string): void {
    const bytes = Buffer.from(text);
    writeSync(this.#fileFor(bytes), bytes);
  }

  /** For output that others produce and that may wait. What the disk refuses is lost, and the next chunk tried again. */
  stream(): Writable {
    return new Writable({
      write: (chunk: Buffer, _encoding, done) => {
        this.#appendLater(chunk)
          .catch((error) => console.error(`The log "${this.#name}" can't be written:`, error))
          .then(() => done());
      },
    });
  }

  async #appendLater(bytes: Buffer): Promise<void> {
    await writeLater(this.#fileFor(bytes), bytes);
  }

  #fileFor(bytes: Buffer): number {
    if (this.#file === undefined) {
      mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
      this.#file = this.#open(this.#numbers().at(-1) ?? 1);
    }
    if (this.#size >= MAX_LOG_FILE_SIZE) {
      closeSync(this.#file);
      this.#file = undefined;
      this.#file = this.#open(this.#number + 1);
    }
    this.#size += bytes.length;
    return this.#file;
  }

  #open(number: number): number {
    const file = openSync(this.#path(number), "a", 0o600);
    this.#number = number;
    this.#size = fstatSync(file).size;
    this.#removeOld();
    return file;
  }

  #removeOld(): void {
    for (const number of this.#numbers().slice(0, -1 - MAX_ROTATED_FILES)) {
      rmSync(this.#path(number), { force: true });
    }
  }

  #path(number: number): string {
    return join(this.#folder, `${this.#name}.${number}.log`);
  }

  #numbers(): number[] {
    const form = new RegExp(`^${this.#name}\\.(\\d+)\\.log$`);
    return readdirSync(this.#folder)
      .map((file) => Number(form.exec(file)?.[1]))
      .filter((number) => number > 0)
      .sort((a, b) => a - b);
  }
}
