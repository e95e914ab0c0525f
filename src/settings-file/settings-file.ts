/**
 * The one way to read and write `settings.json`, which host and service share. Each changes only its own keys; the
 * lock, the temporary file and the rename see to it that neither ever loses the other's, whoever dies when.
 *
 * Everything here is synchronous: a change is read, made and written in one breath, and the file is small.
 */
import {
  chmodSync,
  closeSync,
  copyFileSync,
  existsSync,
  fsyncSync,
  lstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { dirname } from "node:path";

export type Settings = Record<string, unknown>;

/** Someone who writes the file in place (an editor, say) can be caught half-way; whoever is done is not waited for. */
const WRITING_LIMIT_MS = 500;
const READ_PAUSE_MS = 50;
const LOCK_PAUSE_MS = 5;
const LOCK_LIMIT_MS = 5000;
/** No write takes this long: by now the owner has died, and its number belongs to some other process. */
const LOCK_AGE_LIMIT_MS = 30_000;

/** The settings, or an empty record when there are none that can be read. */
export function readSettingsFile(path: string): Settings {
  try {
    return readWhole(path).settings;
  } catch {
    // The file is there and closed to us. Reading does no harm then; a change fails and tells why.
    return {};
  }
}

/** Whether the file is there, and nothing that stands in it counts. */
export function isSettingsFileDamaged(path: string): boolean {
  try {
    return readWhole(path).isDamaged;
  } catch {
    return true;
  }
}

/**
 * Writes what `change` makes of the present settings. A file that stays unreadable is kept as a copy beside the new
 * one, never silently replaced.
 */
export function updateSettingsFile(path: string, change: (settings: Settings) => Settings): void {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  withLock(`${path}.lock`, () => {
    for (;;) {
      const { text, settings, isDamaged } = readWhole(path);
      if (isDamaged) keepCopy(path);
      const changed = `${JSON.stringify(change(settings), null, 2)}\n`;
      // Whoever writes without the lock gets heard too: begin again from what is there now.
      if (readText(path) !== text) continue;
      replace(path, changed);
      return;
    }
  });
}

function readWhole(path: string): { text: string | undefined; settings: Settings; isDamaged: boolean } {
  for (;;) {
    const text = readText(path);
    const settings = text === undefined ? {} : parse(text);
    if (settings) return { text, settings, isDamaged: false };
    const writtenAt = statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
    if (Math.abs(Date.now() - writtenAt) > WRITING_LIMIT_MS) return { text, settings: {}, isDamaged: true };
    pause(READ_PAUSE_MS);
  }
}

function readText(path: string): string | undefined {
  try {
    return readFileSync(path, "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw error;
  }
}

function parse(text: string): Settings | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === "object" && value !== null && !Array.isArray(value)
      ? (value as Settings)
      : undefined;
  } catch {
    return undefined;
  }
}

function keepCopy(path: string): void {
  const stamp = new Date().toISOString().replaceAll(":", "-");
  const copy = `${path}.damaged-${stamp}`;
  copyFileSync(path, copy);
  chmodSync(copy, 0o600);
}

/** Nobody ever sees half a file; the keys in it are the owner's alone. */
function replace(path: string, text: string): void {
  // Some people keep the file elsewhere and link to it.
  const place = existsSync(path) ? realpathSync(path) : path;
  const temporary = `${place}.new`;
  const file = openSync(temporary, "w", 0o600);
  try {
    writeFileSync(file, text);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
  renameSync(temporary, place);
}

function withLock(lock: string, work: () => void): void {
  const limit = Date.now() + LOCK_LIMIT_MS;
  while (!take(lock)) {
    if (Date.now() > limit) throw new Error(`The settings are locked by another program: ${lock}`);
    pause(LOCK_PAUSE_MS);
  }
  try {
    work();
  } finally {
    rmSync(lock, { force: true });
  }
}

/** A link appears together with its target, so a lock always names its owner. */
function take(lock: string): boolean {
  try {
    symlinkSync(String(process.pid), lock);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    removeAbandoned(lock);
    return false;
  }
}

/** Removing is itself done under a lock, or two who saw the same dead owner would remove each other's living lock. */
function removeAbandoned(lock: string): void {
  if (!isAbandoned(lock)) return;
  withLock(`${lock}.takeover`, () => {
    if (isAbandoned(lock)) rmSync(lock, { force: true });
  });
}

function isAbandoned(lock: string): boolean {
  try {
    const owner = Number(readlinkSync(lock));
    return !isAlive(owner) || Date.now() - lstatSync(lock).mtimeMs > LOCK_AGE_LIMIT_MS;
  } catch {
    // Its owner has just given it back.
    return false;
  }
}

function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}

function pause(ms: number): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
}
