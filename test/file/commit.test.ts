/** What git tells of a commit, as the reader sees it. */
import { execFileSync } from "node:child_process";
import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { parseUnifiedDiff } from "#file/viewer/unified-diff.ts";
import { buildDiffRows } from "#rich-text/diff/diff-rows.ts";
import { createGit } from "#server/git/git.ts";
import { scratchFolder } from "../fixtures/service.ts";

test("a commit shows each changed line with its number, whatever the line and the file are called", async () => {
  const folder = scratchFolder();
  // The name and address are given with each call, so committing works on a machine where git has
  // no user set up.
  const git = (...args: string[]) =>
    execFileSync("git", ["-c", "user.name=Ada", "-c", "user.email=ada@reefs.org", ...args], { cwd: folder });
  const write = (name: string, ...lines: (string | number)[]) =>
    writeFileSync(join(folder, name), lines.map((line) => `${line}\n`).join(""));
  const many = Array.from({ length: 40 }, (_, index) => `line ${index + 1}`);
  mkdirSync(join(folder, "a b"));
  // Removed, the first line reads "--- all sites" in the diff, and the added "++ more" reads "+++
  // more". Both look like file headers and must still count as lines.
  write("query.sql", "-- all sites", "SELECT *", "", "FROM sites;");
  // The " b/" inside this path also occurs where git's header line separates the old name from the
  // new.
  write("a b/珊瑚 b.txt", ...many);
  write("old name.md", ...many);
  // A zero byte makes git treat the file as binary, so no lines are listed for it.
  writeFileSync(join(folder, "map.png"), Buffer.from([0, 1, 2, 0]));
  git("init", "--quiet");
  git("add", ".");
  git("commit", "--quiet", "--message", "Begin");
  write("query.sql", "SELECT *", "", "", "FROM sites;", "++ more");
  write("a b/珊瑚 b.txt", "first", "second", ...many.with(29, "line thirty"));
  renameSync(join(folder, "old name.md"), join(folder, "new name.md"));
  writeFileSync(join(folder, "map.png"), Buffer.from([3, 0, 0, 4]));
  git("add", ".");
  git("commit", "--quiet", "--message", "Change");

  const { diff } = await createGit(() => true).commitDetail(folder, "HEAD");
  const shown = parseUnifiedDiff(diff).map(({ path, additions, deletions, diffs }) => {
    const rows = diffs.flatMap((each) =>
      buildDiffRows(each.oldText, each.newText, each.firstLine ?? 1, each.firstOldLine),
    );
    const changed = rows.filter(({ sign }) => sign !== "context");
    return [
      path,
      additions,
      deletions,
      ...changed.map((row) => `${row.oldLine ?? row.newLine} ${row.content}`),
    ];
  });
  expect(shown).toEqual([
    ["a b/珊瑚 b.txt", 3, 1, "1 first", "2 second", "30 line 30", "32 line thirty"],
    ["map.png", 0, 0],
    ["new name.md", 0, 0],
    ["query.sql", 2, 1, "1 -- all sites", "3 ", "5 ++ more"],
  ]);
});
