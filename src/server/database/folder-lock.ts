import { mkdirSync } from "node:fs";
import { join } from "node:path";
import Sqlite from "better-sqlite3";

/** An old service may still be ending when the next one starts. */
const LOCK_WAIT_MS = 5000;

/**
 * Keeps every other service out of a data folder for as long as this process lives. The engine's own file lock does it,
 * so a lock never outlives its owner, however that ended.
 */
export function lockFolder(folder: string, nativeBinding?: string): () => void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const lock = new Sqlite(join(folder, "lock"), {
    timeout: LOCK_WAIT_MS,
    ...(nativeBinding && { nativeBinding }),
  });
  try {
    lock.exec("BEGIN EXCLUSIVE");
  } catch (cause) {
    lock.close();
    throw new Error(`Another running copy of the program uses the data in ${folder}. End it first.`, {
      cause,
    });
  }
  return () => lock.close();
}
