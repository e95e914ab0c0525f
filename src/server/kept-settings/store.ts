/*
 * Keeps settings in a database table, one row for each key, with the value as JSON text. Keeping a
 * key again replaces its row, and `all` queries the table anew.
 */
import type { Database } from "../database/database.ts";

export type SettingsCopy = ReturnType<typeof createSettingsCopy>;

export function createSettingsCopy(database: Database) {
  const all = database.prepare<[], { key: string; value: string }>("SELECT key, value FROM registry_copy");
  const keep = database.prepare("INSERT OR REPLACE INTO registry_copy (key, value) VALUES (?, ?)");
  return {
    all: (): Record<string, unknown> =>
      Object.fromEntries(all.all().map(({ key, value }) => [key, JSON.parse(value)])),
    keep: (key: string, value: unknown) => void keep.run(key, JSON.stringify(value)),
  };
}
