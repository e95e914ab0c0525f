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
  fsyncSync,
  linkSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";

export type Settings = Record<string, unknown>;

/** Someone who writes the file in place (an editor, say) can be caught half-way. */
const READ_TRIES = 10;
const READ_PAUSE_MS = 50;
const LOCK_PAUSE_MS = 5;
const LOCK_LIMIT_MS = 5000;

/** The settings, or an empty record when there are none that can be read. */
export function readSettingsFile(path: string): Settings {
  const text = readText(path);
  return (text !== undefined && parse(text)) || {};
}

/**
 * Writes what `change` makes of the present settings. A file that stays unreadable is kept as a copy beside the new
 * one, never silently replaced.
 */
export function updateSettingsFile(path: string, change: (settings: Settings) => Settings): void {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  withLock(`${path}.lock`, () => {
    for (;;) {
      const before = readWhole(path);
      const settings = before === undefined ? {} : parse(before);
      if (!settings) keepCopy(path);
      const after = change(settings ?? {});
      // Whoever writes without the lock gets heard too: begin again from what is there now.
      if (readText(path) !== before) continue;
      replace(path, `${JSON.stringify(after, null, 2)}\n`);
      return;
    }
  });
}

function readText(path: string): string | undefined {
  try {
    return readFileSync(path, "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw error;
  }
}

function readWhole(path: string): string | undefined {
  let text = readText(path);
  for (let tries = 1; tries < READ_TRIES && text !== undefined && !parse(text); tries++) {
    pause(READ_PAUSE_MS);
    text = readText(path);
  }
  return text;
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
  const temporary = join(dirname(path), `.${basename(path)}.new`);
  const file = openSync(temporary, "w", 0o600);
  try {
    writeFileSync(file, text);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
  renameSync(temporary, path);
}

function withLock(lock: string, work: () => void): void {
  const own = `${lock}.${process.pid}`;
  writeFileSync(own, String(process.pid), { mode: 0o600 });
  try {
    const limit = Date.now() + LOCK_LIMIT_MS;
    // A link appears with its content already in it, so a lock always names its owner.
    while (!take(own, lock)) {
      if (Date.now() > limit) throw new Error(`The settings are locked by another program: ${lock}`);
      pause(LOCK_PAUSE_MS);
    }
    try {
      work();
    } finally {
      rmSync(lock, { force: true });
    }
  } finally {
    rmSync(own, { force: true });
  }
}

function take(own: string, lock: string): boolean {
  try {
    linkSync(own, lock);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    removeDeadOwner(lock);
    return false;
  }
}

/** Removing is itself done under a lock, or two who saw the same dead owner would remove each other's living lock. */
function removeDeadOwner(lock: string): void {
  const owner = Number(readText(lock));
  if (!owner || alive(owner)) return;
  withLock(`${lock}.takeover`, () => {
    if (Number(readText(lock)) !== owner) return;
    rmSync(lock, { force: true });
    rmSync(`${lock}.${owner}`, { force: true });
  });
}

function alive(pid: number): boolean {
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
