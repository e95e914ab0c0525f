/**
 * The first start of a new version changes the database before anyone knows whether the version works here. Until that
 * is decided, everything it writes stays in the engine's log, beside a file that the old version can still read. The way
 * back is to drop the log: it needs no copy and no time, however large the file is.
 */
import { closeSync, existsSync, fsyncSync, openSync, readFileSync, rmSync, writeSync } from "node:fs";
import { dirname } from "node:path";
import type { Database } from "./database.ts";

/** Much longer than a first start may take: whoever still runs has been kept, even if nobody has said so. */
const DECIDED_BY_NOW_MS = 5 * 60 * 1000;

/** Says that the file is as the old version has left it, and with which schema the log goes on. */
const markOf = (file: string) => `${file}.undecided`;

export function isUndecided(file: string): boolean {
  return existsSync(markOf(file));
}

/** Before the database is opened: drops what a version has written that was given up. */
export function dropGivenUp(file: string, schema: number): boolean {
  if (!isUndecided(file) || Number(readFileSync(markOf(file), "utf8")) <= schema) return false;
  for (const suffix of ["-wal", "-shm"]) rmSync(file + suffix, { force: true });
  rmSync(markOf(file));
  return true;
}

/** From here on the file itself stays as it is, also when this process ends. */
export function startUndecided(database: Database, file: string, schema: number): void {
  if (!isUndecided(file)) {
    const [{ busy }] = database.pragma("wal_checkpoint(TRUNCATE)") as [{ busy: number }];
    if (busy) throw new Error(`The data in ${file} is in use by another program.`);
    const mark = openSync(markOf(file), "w");
    writeSync(mark, String(schema));
    fsyncSync(mark);
    closeSync(mark);
    flushFolder(file);
  }
  database.pragma("wal_autocheckpoint = 0");
  process.on("exit", endWithoutClosing);
  setTimeout(() => database.open && decide(database, file), DECIDED_BY_NOW_MS).unref();
}

/** The version stays: its log may go into the file. */
export function decide(database: Database, file: string): void {
  if (!isUndecided(file)) return;
  rmSync(markOf(file));
  // A power cut must not bring the mark back once the file has begun to change.
  flushFolder(file);
  process.off("exit", endWithoutClosing);
  database.pragma("wal_autocheckpoint = 1000");
}

/** An orderly end would let the engine write its log into the file. Everything that counts is on the disk already. */
function endWithoutClosing(): void {
  process.kill(process.pid, "SIGKILL");
}

function flushFolder(file: string): void {
  const folder = openSync(dirname(file), "r");
  fsyncSync(folder);
  closeSync(folder);
}
