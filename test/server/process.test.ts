/*
 * Runs the service as a process of its own and checks how it starts, ends and treats its data. The
 * tests work from outside, through HTTP calls, signals, exit codes, the log and the files beneath
 * its home. Those on stored data stop one service, alter its files and start another on the same
 * `home`; the first has to be gone by then, since two can't share a home.
 */
import { once } from "node:events";
import { closeSync, openSync, readdirSync, readFileSync, writeSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import Sqlite from "better-sqlite3";
import { expect, test } from "vitest";
import { startService } from "../fixtures/service.ts";

const newConversation = { name: "Kept", extra: { workspace: "" } };

test("it reports its port, answers, and ends at once and in order when it is told to", async () => {
  const service = await startService();
  expect(await service.call("GET", "/api/health")).toMatchObject({
    status: 200,
    body: { ok: true, version: "1.2.3", pid: service.process.pid },
  });
  // Streams that never end must not hold it up.
  const stream = await fetch(`${service.origin}/api/events`);
  const start = performance.now();
  expect(await service.stop("SIGTERM")).toBe(0);
  expect(performance.now() - start).toBeLessThan(1500);
  // An orderly end would make pages believe that nothing more will ever come.
  await expect(stream.text()).rejects.toThrow();
});

test("it ends by itself when its host has gone", async () => {
  const service = await startService();
  // The listener is set before the channel to the host closes, so the exit can't slip by unheard.
  const exited = once(service.process, "exit");
  service.process.disconnect();
  expect((await exited)[0]).toBe(0);
});

test("a second service stays away from the same data and says why", async () => {
  const first = await startService();
  await expect(startService({ home: first.home })).rejects.toThrow("Another running copy");
  await first.stop();
});

test("a port that another program keeps is told, not waited for without end", async () => {
  // Port 0 lets the system pick a free port, which the service is then told to use.
  const other = createServer().listen(0, "127.0.0.1");
  await once(other, "listening");
  const { port } = other.address() as { port: number };
  await expect(startService({ port })).rejects.toThrow(`Another program uses the port ${port}`);
  other.close();
});

test("unreadable settings leave a service without agents", async () => {
  const service = await startService({ settings: "{" });
  expect((await service.call("GET", "/api/agents")).body).toEqual([]);
  expect(service.log()).toContain("settings.unreadable");
  await service.stop();
});

test("data of a newer version is left untouched", async () => {
  const service = await startService();
  await service.stop();
  const file = join(service.home, ".orvek", "data", "orvek.db");
  const database = new Sqlite(file);
  database.pragma("user_version = 1000");
  database.close();
  // Read after the close, so the raised number is already in these bytes and a difference later on
  // can only come from the service.
  const before = readFileSync(file);
  await expect(startService({ home: service.home })).rejects.toThrow("newer version");
  expect(readFileSync(file).equals(before)).toBe(true);
});

test("a damaged database is put aside and what can be read is kept", async () => {
  const service = await startService();
  for (let n = 0; n < 500; n++) await service.call("POST", "/api/conversations", newConversation);
  await service.stop("SIGKILL");
  const folder = join(service.home, ".orvek", "data");
  // The kill can leave recent rows in the write-ahead log. Opening the database and closing it as
  // the last connection moves them into the main file, so that the damage hits rows that are
  // stored there.
  const checkpoint = new Sqlite(join(folder, "orvek.db"));
  const { page } = checkpoint
    .prepare("SELECT max(pageno) AS page FROM dbstat WHERE name = 'conversations' AND pagetype = 'leaf'")
    .get() as { page: number };
  checkpoint.close();
  const file = openSync(join(folder, "orvek.db"), "r+");
  // SQLite counts pages from 1, so page 12 would begin at byte 11 * 4096 = 45056. Overwriting one
  // leaf costs the rows on that leaf, which is why more than 400 of the 500 are expected to
  // remain.
  writeSync(file, Buffer.alloc(4096, 0xff), 0, 4096, (page - 1) * 4096);
  closeSync(file);
  // As after a crash: only then is there a reason to look.
  const crashed = openSync(join(folder, "orvek.db-wal"), "w");
  // One byte is no valid log, so it brings no rows back. What counts is that a log is there at
  // all, as a clean close removes it.
  writeSync(crashed, "x");
  closeSync(crashed);

  const again = await startService({ home: service.home });
  const { total } = (await again.call("GET", "/api/conversations?offset=0&limit=1")).body;
  expect(total).toBeGreaterThan(400);
  // Every conversation is named "Kept", so the search has to find exactly as many as the list
  // counts.
  expect((await again.call("GET", "/api/conversations/search?q=kept")).body.total).toBe(total);
  expect(readdirSync(folder).filter((name) => name.includes("damaged"))).not.toEqual([]);
  await again.stop();
});
