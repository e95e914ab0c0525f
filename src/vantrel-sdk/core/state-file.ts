import { randomUUID } from "node:crypto";
import { readFileSync, rmSync, statSync } from "node:fs";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { hostname } from "node:os";
import { dirname } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { writeOwnedFile } from "#harness/owned-file.ts";
import { codeOf, VantrelError } from "./errors.ts";

export const LOCK_RETRY_MILLISECONDS = 50;
export const LOCK_TIMEOUT_MILLISECONDS = 5000;
export const STALE_LOCK_MILLISECONDS = 30_000;

/**
 * A JSON file that belongs to the platform's other programs, too: it is only ever replaced whole, and changed only while
 * its lock file exists. The lock is a protocol between all of them, so its name, its age limit and its exclusive creation
 * are fixed; what stands in it is ours.
 */
export class AtomicJsonFile {
  readonly path: string;
  readonly #name: string;

  constructor(path: string, name = "本地状态文件") {
    this.path = path;
    this.#name = name;
  }

  /**
   * Takes no lock: nobody ever sees half a file. Every call to the platform reads some of these, so they are read at once:
   * on a busy machine, waiting for a turn takes a hundred times as long as a few hundred bytes.
   */
  async read(): Promise<unknown> {
    try {
      return JSON.parse(readFileSync(this.path, "utf8"));
    } catch (error) {
      if (codeOf(error) === "ENOENT") return undefined;
      throw error;
    }
  }

  write(value: unknown): Promise<void> {
    return this.runWithLock(async () => this.writeUnlocked(value));
  }

  remove(): Promise<boolean> {
    return this.runWithLock(() => this.removeUnlocked());
  }

  removeIf(predicate: (value: unknown) => boolean): Promise<boolean> {
    return this.runWithLock(async () => predicate(await this.read()) && (await this.removeUnlocked()));
  }

  /** Not re-entrant: what runs here may only use the unlocked steps of the same file. */
  async runWithLock<T>(operation: () => Promise<T>): Promise<T> {
    await mkdir(dirname(this.path), { recursive: true, mode: 0o700 });
    const lock = `${this.path}.lock`;
    const mark = await this.#takeLock(lock);
    try {
      return await operation();
    } finally {
      // Whoever was slow may have lost the lock to somebody who took it for abandoned.
      if (markIn(lock) === mark) rmSync(lock, { force: true });
    }
  }

  writeUnlocked(value: unknown): void {
    writeOwnedFile(this.path, `${JSON.stringify(value, null, 2)}\n`);
  }

  async removeUnlocked(): Promise<boolean> {
    try {
      await rm(this.path);
      return true;
    } catch (error) {
      if (codeOf(error) === "ENOENT") return false;
      throw error;
    }
  }

  async #takeLock(lock: string): Promise<string> {
    const mark = `${hostname()} ${process.pid} ${randomUUID()}`;
    const deadline = Date.now() + LOCK_TIMEOUT_MILLISECONDS;
    for (;;) {
      try {
        await writeFile(lock, mark, { flag: "wx", mode: 0o600 });
        return mark;
      } catch (error) {
        if (codeOf(error) !== "EEXIST") throw error;
      }
      removeStaleLock(lock);
      if (Date.now() >= deadline)
        throw new VantrelError("CONFIGURATION_ERROR", `等待${this.#name}锁超时：${lock}`);
      await sleep(LOCK_RETRY_MILLISECONDS);
    }
  }
}

/** Judges and removes in one go: between the two another waiter could have put a fresh lock there. */
export function removeStaleLock(lock: string): void {
  const modifiedAt = statSync(lock, { throwIfNoEntry: false })?.mtimeMs;
  if (modifiedAt === undefined) return;
  if (Date.now() - modifiedAt > STALE_LOCK_MILLISECONDS || isHolderGone(markIn(lock)))
    rmSync(lock, { force: true });
}

/** A program that was killed would otherwise keep everybody out for half a minute, and cost a renewed sign-in. */
function isHolderGone(mark: string | undefined): boolean {
  const [host, pid] = mark?.split(" ") ?? [];
  if (host !== hostname() || !Number(pid)) return false;
  try {
    process.kill(Number(pid), 0);
    return false;
  } catch (error) {
    return codeOf(error) === "ESRCH";
  }
}

function markIn(lock: string): string | undefined {
  try {
    return readFileSync(lock, "utf8");
  } catch {
    return undefined;
  }
}
