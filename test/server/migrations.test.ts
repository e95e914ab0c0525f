/*
 * Checks what survives when a database changes its schema, first on a bare SQLite file and then
 * through running services. The direct test compares the schema version with a marker row, before
 * and after a step that fails. The service tests hand one home folder from process to process and
 * read names or messages back over HTTP, to see which data the next program finds. The group about
 * a trial adds an entry script with a newer schema, written once and removed at the end.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import Sqlite from "better-sqlite3";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { MIGRATIONS, migrate } from "#server/database/migrations.ts";
import { SERVICE_SCRIPT } from "../fixtures/bundled-programs.ts";
import { withNewerSchema } from "../fixtures/newer-schema.ts";
import { scratchFolder, startService, type TestService } from "../fixtures/service.ts";

const FIRST = "CREATE TABLE notes (text TEXT); INSERT INTO notes VALUES ('old')";
/**
 * Changes the table as well as its row, so that a rollback has to undo both kinds of change.
 */
const SECOND = "ALTER TABLE notes ADD COLUMN colour TEXT; UPDATE notes SET text = 'new'";

test("data moves to a new schema as a whole, and what was there before is kept", async () => {
  const file = join(scratchFolder(), "notes.db");
  const database = new Sqlite(file);
  const state = () => [
    database.pragma("user_version", { simple: true }),
    database.prepare("SELECT text FROM notes").pluck().get(),
  ];
  await migrate(database, [FIRST], file);
  // The version already stands at 1, so just the second step runs, and it breaks at its last
  // statement. The state [1, "old"] then shows that the new column and the update are both undone;
  // a column left behind would make the next ADD COLUMN fail.
  await expect(migrate(database, [FIRST, `${SECOND}; SELECT nonsense`], file)).rejects.toThrow("nonsense");
  expect(state()).toEqual([1, "old"]);
  await migrate(database, [FIRST, SECOND], file);
  expect(state()).toEqual([2, "new"]);
  // The copy is named after the version that was moved to, 2, and holds the row from before.
  // Opened read-only, a missing copy is an error and not a new empty database.
  const before = new Sqlite(`${file}.before-2`, { readonly: true });
  expect(before.prepare("SELECT text FROM notes").pluck().get()).toBe("old");
});

/** As the first version of the program has left it. */
const CONVERSATION = `
  INSERT INTO conversations (number, id, name, folder, extra, created_at, updated_at, agent_session, usage)
  VALUES (1, 'old', 'Corals', ?, '{"backend":"stand-in","noProject":true}', 1, 2, 'gone', '{"used":1,"size":2}');`;
const TRANSCRIPT = `
  INSERT INTO turns (id, conversation, started_at, ended_at, stop_reason) VALUES ('t', 1, 1, 2, 'end_turn');
  INSERT INTO messages (number, conversation, id, turn_id, type, record, text) VALUES
    (16777217, 1, 'user-t', 't', 'user',
      '{"type":"user","id":"user-t","turnId":"t","createdAt":1,"updatedAt":1,"status":"sent"}', 'What are corals?'),
    (16777218, 1, 'a', 't', 'assistant',
      '{"type":"assistant","id":"a","turnId":"t","createdAt":1,"updatedAt":2,"status":"completed","isFinal":true}',
      'Animals.')`;

test("a conversation from the first version opens and goes on", async () => {
  const home = scratchFolder();
  const file = join(home, ".orvek", "data", "orvek.db");
  mkdirSync(join(file, ".."), { recursive: true });
  const database = new Sqlite(file);
  // Stops at the first schema, so that later steps are left for the service to run when it starts.
  await migrate(database, MIGRATIONS.slice(0, 1), file);
  database.prepare(CONVERSATION).run(home);
  database.exec(TRANSCRIPT);
  database.close();

  const service = await startService({ home });
  const texts = async () =>
    (await service.call("GET", "/api/conversations/old/messages")).body.map(
      ({ content }: { content: string }) => content,
    );
  expect(await texts()).toEqual(["What are corals?", "Animals."]);
  await service.call("POST", "/api/conversations/old/queue", { text: "show prompt" });
  // The agent has lost its session, and is told what was said.
  await expect.poll(async () => (await texts()).at(-1)).toContain("You: Animals.");
  await service.stop();
});

describe("a version that is being tried", () => {
  const newer = join(dirname(SERVICE_SCRIPT), `newer-${process.pid}.mjs`);
  beforeAll(() => writeFileSync(newer, withNewerSchema(readFileSync(SERVICE_SCRIPT, "utf8"))));
  afterAll(() => rmSync(newer));

  async function names({ call }: TestService): Promise<string[]> {
    const { body } = await call("GET", "/api/conversations");
    return body.items.map(({ name }: { name: string }) => name);
  }

  /** A user with one conversation, whose program has just been updated. */
  async function tryNewer() {
    const first = await startService();
    const { home } = first;
    await first.call("POST", "/api/conversations", { name: "Corals", extra: { backend: "stand-in" } });
    await first.stop();
    const tried = await startService({ home, entry: newer, env: { ORVEK_FIRST_START: "1" } });
    expect(await names(tried)).toEqual(["Changed by Corals"]);
    return { home, tried };
  }

  test.each(["SIGTERM", "SIGKILL"] as const)(
    "leaves no trace in the data when it's given up with %s",
    async (signal) => {
      const { home, tried } = await tryNewer();
      // SIGKILL can't be caught, so the undoing can't depend on the process tidying up as it ends.
      await tried.stop(signal);
      const old = await startService({ home });
      expect(await names(old)).toEqual(["Corals"]);
      await old.stop();
    },
  );

  test("keeps what it has written once it stays", async () => {
    const { home, tried } = await tryNewer();
    tried.process.send({ type: "kept" });
    // The message gets no reply here, so the vanished file is the sign that the decision has been
    // made. A kill before that could still count as giving up.
    await expect.poll(() => readdirSync(join(home, ".orvek", "data"))).not.toContain("orvek.db.undecided");
    await tried.stop("SIGKILL");
    await expect(startService({ home })).rejects.toThrow("written by a newer version");
    const next = await startService({ home, entry: newer });
    expect(await names(next)).toEqual(["Changed by Corals"]);
    await next.stop();
  });
});
