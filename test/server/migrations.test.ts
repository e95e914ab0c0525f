import { join } from "node:path";
import Sqlite from "better-sqlite3";
import { expect, test } from "vitest";
import { migrate } from "#server/database/migrations.ts";
import { scratchFolder } from "../fixtures/service.ts";

const FIRST = "CREATE TABLE notes (text TEXT); INSERT INTO notes VALUES ('old')";
const SECOND = "ALTER TABLE notes ADD COLUMN colour TEXT; UPDATE notes SET text = 'new'";

test("data moves to a new schema as a whole, and what was there before is kept", async () => {
  const file = join(scratchFolder(), "notes.db");
  const database = new Sqlite(file);
  const state = () => [
    database.pragma("user_version", { simple: true }),
    database.prepare("SELECT text FROM notes").pluck().get(),
  ];
  await migrate(database, [FIRST], file);
  await expect(migrate(database, [FIRST, `${SECOND}; SELECT nonsense`], file)).rejects.toThrow("nonsense");
  expect(state()).toEqual([1, "old"]);
  await migrate(database, [FIRST, SECOND], file);
  expect(state()).toEqual([2, "new"]);
  const before = new Sqlite(`${file}.before-2`, { readonly: true });
  expect(before.prepare("SELECT text FROM notes").pluck().get()).toBe("old");
});
