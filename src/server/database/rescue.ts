import { existsSync, renameSync } from "node:fs";
import type { Database } from "./database.ts";

/** A damaged file is never deleted: a later look may find more in it than this program does. */
export function moveAside(file: string): string {
  const aside = `${file}.damaged-${new Date().toISOString().replace(/[:.]/g, "-")}`;
  for (const suffix of ["", "-wal", "-shm"]) {
    if (existsSync(file + suffix)) renameSync(file + suffix, aside + suffix);
  }
  return aside;
}

/** Copies every row that can still be read, and answers how many those are in each table. */
export function restoreReadable(damaged: Database, fresh: Database): Record<string, number> {
  const restored: Record<string, number> = {};
  try {
    fresh.pragma("foreign_keys = OFF");
    fresh.transaction(() => {
      for (const table of tableNames(fresh)) restored[table] = copyTable(damaged, fresh, table);
      // Twice, since rows that lose their owner here may own others.
      for (const table of [...tableNames(fresh), ...tableNames(fresh)]) dropLostOwners(fresh, table);
      fresh.exec(`
        INSERT INTO search (rowid, terms) SELECT number << 24, search_terms(name) FROM conversations;
        INSERT INTO search (rowid, terms)
          SELECT number, search_terms(text) FROM messages WHERE type IN ('user', 'assistant');
      `);
    })();
  } finally {
    fresh.pragma("foreign_keys = ON");
    damaged.close();
  }
  return restored;
}

function tableNames(database: Database): string[] {
  return database
    .prepare(
      "SELECT name FROM pragma_table_list WHERE type = 'table' AND schema = 'main' AND name NOT LIKE 'sqlite_%'",
    )
    .pluck()
    .all() as string[];
}

/** Reads from both ends, so that one bad spot costs only what lies around it. */
function copyTable(damaged: Database, fresh: Database, table: string): number {
  const columns = columnsOf(fresh, table).filter((name) => columnsOf(damaged, table).includes(name));
  if (columns.length === 0) return 0;
  const list = columns.map((name) => `"${name}"`).join(", ");
  const insert = fresh.prepare(
    `INSERT OR IGNORE INTO "${table}" (${list}) VALUES (${columns.map(() => "?").join(", ")})`,
  );
  let copied = 0;
  for (const order of ["", "ORDER BY rowid DESC"]) {
    try {
      for (const row of damaged.prepare(`SELECT ${list} FROM "${table}" ${order}`).raw().iterate()) {
        copied += insert.run(...(row as unknown[])).changes;
      }
      break;
    } catch {
      // The other end is still to be tried; what both don't reach is lost.
    }
  }
  return copied;
}

function columnsOf(database: Database, table: string): string[] {
  try {
    return database.prepare("SELECT name FROM pragma_table_info(?)").pluck().all(table) as string[];
  } catch {
    return [];
  }
}

interface ForeignKey {
  table: string;
  from: string;
  to: string;
}

function dropLostOwners(database: Database, table: string): void {
  const keys = database.pragma(`foreign_key_list("${table}")`) as ForeignKey[];
  for (const { table: owner, from, to } of keys) {
    const isLost = `"${from}" IS NOT NULL AND "${from}" NOT IN (SELECT "${to}" FROM "${owner}")`;
    const isRequired = database
      .prepare(`SELECT "notnull" FROM pragma_table_info(?) WHERE name = ?`)
      .pluck()
      .get(table, from);
    database.exec(
      isRequired
        ? `DELETE FROM "${table}" WHERE ${isLost}`
        : `UPDATE "${table}" SET "${from}" = NULL WHERE ${isLost}`,
    );
  }
}
