import { chmodSync, closeSync, existsSync, mkdirSync, openSync, statSync } from "node:fs";
import { dirname } from "node:path";
import Sqlite from "better-sqlite3";
import type { Log } from "../process/log.ts";
import { MIGRATIONS, migrate, needsMigration } from "./migrations.ts";
import { isQuickToRead } from "./quick-to-read.ts";
import { moveAside, restoreReadable } from "./rescue.ts";
import { searchTerms } from "./search-terms.ts";
import { decide, dropGivenUp, isUndecided, startUndecided } from "./undecided.ts";

export type Database = Sqlite.Database;

export interface DatabaseOptions {
  file: string;
  /** The engine's native module; the package finds its own when this is absent. */
  nativeBinding?: string;
  /** It isn't known yet whether this version of the program stays. */
  isFirstStart?: boolean;
  log: Log;
}

const LOCK_WAIT_MS = 5000;
const CACHE_KIB = 16 * 1024;
const OWNER_ONLY = 0o600;

/** Opens the database with the present schema, whatever state the last run has left it in. */
export async function openDatabase({
  file,
  nativeBinding,
  isFirstStart = false,
  log,
}: DatabaseOptions): Promise<Database> {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  if (dropGivenUp(file, MIGRATIONS.length)) log.warn({}, "database.backFromNewerVersion");
  // After an orderly end the engine has removed its log.
  const endedBadly = existsSync(`${file}-wal`) && statSync(`${file}-wal`).size > 0;
  const options = { timeout: LOCK_WAIT_MS, ...(nativeBinding && { nativeBinding }) };
  const open = () => {
    keepToOwner(file);
    return prepare(new Sqlite(file, options));
  };

  let database: Database;
  try {
    database = open();
    const fault = endedBadly && isQuickToRead(file) ? findDamage(database) : undefined;
    if (fault) {
      database.close();
      throw new DamagedDatabase(fault);
    }
  } catch (error) {
    if (!isDamage(error)) throw error;
    const damaged = moveAside(file);
    log.error({ error, keptAs: damaged }, "database.damaged");
    database = open();
    await migrate(database, MIGRATIONS, file);
    const restored = restoreReadable(new Sqlite(damaged, { ...options, readonly: true }), database);
    log.warn({ restored }, "database.restored");
    return database;
  }
  if (!isFirstStart) decide(database, file);
  else if (isUndecided(file) || needsMigration(database, MIGRATIONS)) {
    startUndecided(database, file, MIGRATIONS.length);
  }
  await migrate(database, MIGRATIONS, file);
  return database;
}

/** It also holds a copy of the settings with the keys in them. The engine gives its other files the same mode. */
function keepToOwner(file: string): void {
  closeSync(openSync(file, "a", OWNER_ONLY));
  chmodSync(file, OWNER_ONLY);
}

function prepare(database: Database): Database {
  database.pragma("journal_mode = WAL");
  database.pragma("synchronous = FULL");
  database.pragma("foreign_keys = ON");
  database.pragma(`cache_size = -${CACHE_KIB}`);
  database.function("search_terms", { deterministic: true }, (text) => searchTerms(String(text ?? "")));
  return database;
}

class DamagedDatabase extends Error {}

function findDamage(database: Database): string | undefined {
  const answer = database.pragma("quick_check(1)", { simple: true });
  return answer === "ok" ? undefined : String(answer);
}

function isDamage(error: unknown): boolean {
  if (error instanceof DamagedDatabase) return true;
  return error instanceof Sqlite.SqliteError && /^SQLITE_(CORRUPT|NOTADB)/.test(error.code);
}
