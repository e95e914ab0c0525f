import { closeSync, fstatSync, mkdirSync, openSync, readdirSync, rmSync, write, writeSync } from "node:fs";
import { join } from "node:path";
import { Writable } from "node:stream";

const MAX_LOG_FILE_SIZE = 5 * 1024 * 1024;
/** Older files kept beside the current one. */
const MAX_ROTATED_FILES = 1;

/** A log in numbered files ("desktop.1.log", "desktop.2.log", …): a full one is followed by the next. */
export class RollingFile {
  #folder: string;
  #name: string;
  #number: number;
  #file: number;
  #size: number;

  constructor(folder: string, name: string) {
    this.#folder = folder;
    this.#name = name;
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    this.#number = this.#numbers().at(-1) ?? 1;
    this.#file = this.#open();
    this.#size = fstatSync(this.#file).size;
    this.#removeOld();
  }

  /** The text is in the file when this returns. */
  append(text: string): void {
    const bytes = Buffer.from(text);
    writeSync(this.#fileFor(bytes), bytes);
  }

  /** For output that others produce and that may wait. */
  stream(): Writable {
    return new Writable({
      write: (chunk: Buffer, _encoding, done) => write(this.#fileFor(chunk), chunk, done),
    });
  }

  #fileFor(bytes: Buffer): number {
    if (this.#size >= MAX_LOG_FILE_SIZE) {
      closeSync(this.#file);
      this.#number++;
      this.#file = this.#open();
      this.#size = 0;
      this.#removeOld();
    }
    this.#size += bytes.length;
    return this.#file;
  }

  #open(): number {
    return openSync(this.#path(this.#number), "a", 0o600);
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
