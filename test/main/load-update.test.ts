/** An update is loaded by a process of its own, from a feed with the troubles that feeds have. */
import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { writeFeed } from "../../scripts/feed.ts";
import { createFeedFacility, type FacilityEvent } from "../../src/main/updater/facility.ts";
import { FEED_NOTE_NAME } from "../../src/main/updater/feed.ts";
import { openProgramFolder } from "../../src/main/updater/program-folder.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { startUpdateFeed, type UpdateFeed } from "../stand-ins/update-feed.ts";

/**
 * Large enough for a connection to break after 2,000,000 bytes, in the middle of this file.
 */
const BIG = randomBytes(3_000_000);
const OLD = { "app/main/index.js": "old", "resources/same": "same", zodivu: "launcher" };
/**
 * Three contents are new compared with `OLD`: the changed script, the big file and the empty one.
 * `resources/moved` has the bytes of `resources/same` and needs no loading.
 */
const NEW = {
  ...OLD,
  "app/main/index.js": "new",
  "resources/big": BIG,
  "resources/moved": "same",
  empty: "",
};

let folder: string;
let feed: UpdateFeed;
let events: FacilityEvent[];

// Sets up an installed 1.0.0 in the program folder, while 2.0.0 is built outside it and reaches
// the program only through the feed.
beforeEach(async () => {
  folder = scratchFolder();
  events = [];
  writeVersion(join(folder, "program", "1.0.0"), OLD);
  writeVersion(join(folder, "2.0.0"), NEW);
  await writeFeed({ version: join(folder, "2.0.0"), feed: join(folder, "feed"), releaseNotes: "Faster" });
  feed = await startUpdateFeed(join(folder, "feed"));
});
afterEach(() => feed.close());

function writeVersion(place: string, files: Record<string, string | Buffer>): void {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(join(place, path, ".."), { recursive: true });
    // Only the launcher is executable, which `expectWhole` checks again after the download.
    writeFileSync(join(place, path), content, { mode: path === "zodivu" ? 0o755 : 0o644 });
  }
}

/**
 * Every call makes a new facility, so a download can't lean on what an earlier check kept in
 * memory.
 */
const facility = (feedUrl = feed.url) => {
  const installed = join(folder, "program", "1.0.0");
  return createFeedFacility(
    {
      feedUrl,
      currentVersion: "1.0.0",
      programFolder: join(folder, "program"),
      installed,
      versions: openProgramFolder(installed),
      restart: async () => undefined,
    },
    (event) => events.push(event),
  );
};

/**
 * Compares every file of the new version byte by byte. The listing includes hidden names, so it
 * also shows that the `.loading` folder is gone after success.
 */
function expectWhole(): void {
  const place = join(folder, "program", "2.0.0");
  for (const [path, content] of Object.entries(NEW)) {
    expect(readFileSync(join(place, path)).equals(Buffer.from(content)), path).toBe(true);
  }
  expect(statSync(join(place, "zodivu")).mode & 0o777).toBe(0o755);
  expect(readdirSync(join(folder, "program"))).toEqual(["1.0.0", "2.0.0"]);
}

test("only what the installed version lacks is loaded, and the rest is shared with it", async () => {
  await facility().check();
  expect(events.at(-1)).toEqual({ type: "available", version: "2.0.0", releaseNotes: "Faster" });
  await facility().download();
  expect(events.at(-1)).toEqual({ type: "downloaded", version: "2.0.0" });
  expectWhole();
  const inode = (path: string) => statSync(join(folder, "program", path)).ino;
  // Equal inode numbers mean a hard link: the content is on the disk once, under both versions.
  expect(inode("2.0.0/resources/moved")).toBe(inode("1.0.0/resources/same"));
  // Note and list, then three files.
  expect(new Set(feed.asked.map(({ name }) => name)).size).toBe(5);
});

test.each(["lost connection", "changed byte", "silence"] as const)(
  "%s: the old version stays, and the next try goes on",
  async (what) => {
    // The feed misbehaves after 2,000,000 bytes, by which time the big file is partly loaded.
    feed.trouble = { atBytes: 2_000_000, what };
    const downloading = facility().download();
    if (what === "silence") {
      // As if the whole program had been killed.
      await expect.poll(() => feed.sent()).toBeGreaterThan(1_900_000);
      // Bytes sent by the feed need not be on the disk yet. Waiting for the part file makes sure
      // there is something to go on from.
      await expect.poll(() => partSizes()[0]).toBeGreaterThan(1_000_000);
      // SIGKILL can't be caught, so the loader has no chance to tidy up.
      for (const pid of loaders()) process.kill(pid, "SIGKILL");
    }
    await expect(downloading).rejects.toThrow();
    expect(events.at(-1)?.type).toBe("error");
    expect(existsSync(join(folder, "program", "2.0.0"))).toBe(false);

    feed.trouble = undefined;
    // Forgets the requests of the first try, so that the check below sees those of the second
    // alone.
    feed.asked.length = 0;
    await facility().download();
    expectWhole();
    const goneOn = feed.asked.some(({ from }) => from > 0);
    // A request from an offset above 0 goes on with a saved part. After a changed byte that part
    // is worthless, and loading must begin again at 0.
    expect(goneOn).toBe(what !== "changed byte");
  },
);

const partSizes = () =>
  readdirSync(join(folder, "program", ".loading"))
    .filter((name) => name.endsWith(".part"))
    .map((name) => statSync(join(folder, "program", ".loading", name)).size);

/**
 * Finds the loading processes by their command lines in Linux's `/proc`. Matching this test's own
 * folder spares the loaders of other runs.
 */
function loaders(): number[] {
  return readdirSync("/proc").flatMap((name) => {
    try {
      const command = readFileSync(`/proc/${name}/cmdline`, "utf8");
      return command.includes("load-update") && command.includes(folder) ? [Number(name)] : [];
    } catch {
      // Many entries are no processes, and a process may end between the listing and the read.
      return [];
    }
  });
}

test("a file that the disk has damaged is loaded anew instead of shared", async () => {
  // `lame` is as long as `same`, so the damage shows only when the content itself is checked.
  writeFileSync(join(folder, "program", "1.0.0", "resources", "same"), "lame");
  await facility().download();
  expectWhole();
});

// A row that returns undefined gets the default address of the running feed; the last one does so
// after spoiling the note. Port 9 is blocked by the fetch standard, so that row may fail before it
// connects, and both messages are accepted.
test.each<[what: string, prepare: () => string | undefined, message: RegExp]>([
  ["without encryption", () => "http://updates.example/", /must be reached by https/],
  ["that offers nothing", () => `${feed.url}elsewhere/`, /HttpError: 404/],
  ["whose server is gone", () => "http://127.0.0.1:9/", /fetch failed.*(ECONNREFUSED|bad port)/],
  [
    "whose note says nothing",
    () => void writeFileSync(join(folder, "feed", FEED_NOTE_NAME), "version: soon"),
    /latest-.*\.yml of the feed is damaged/,
  ],
])("a feed %s is refused", async (_what, prepare, message) => {
  await expect(facility(prepare()).check()).rejects.toThrow(message);
  // A refused feed leaves nothing behind in the program folder.
  expect(readdirSync(join(folder, "program"))).toEqual(["1.0.0"]);
});

test("the version that runs, and older ones, are no update", async () => {
  // The note of 2.0.0 has to go before a feed for 1.0.0, the running version, is written to the
  // same folder.
  rmSync(join(folder, "feed", FEED_NOTE_NAME));
  writeVersion(join(folder, "1.0.0"), OLD);
  await writeFeed({ version: join(folder, "1.0.0"), feed: join(folder, "feed") });
  await facility().check();
  expect(events.at(-1)).toEqual({ type: "not-available" });
});
