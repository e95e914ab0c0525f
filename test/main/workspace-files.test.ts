/*
 * Tries listing, searching, renaming, removing and saving files on a real temporary folder that is
 * built anew for each test. All operations take the workspace root and a path relative to it, and
 * the tests look at the disk afterwards to see what was done. Much of it concerns limits: paths
 * that leave the root, paths that mean the root itself, and targets that exist already.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { unpackEntries } from "../../src/bridge/packed-entries.ts";
import { askDisk } from "../../src/main/workspace-files/disk-threads.ts";
import { removeFile, renameFile, saveFileAs } from "../../src/main/workspace-files/file-changes.ts";
import { listFolder } from "../../src/main/workspace-files/list-folder.ts";

let root: string;
beforeEach(() => {
  // The workspace lies one level below the temporary folder, so a test can put files beside it and
  // the cleanup removes both by way of dirname(root).
  root = join(mkdtempSync(join(tmpdir(), "workspace-")), "reef");
  for (const path of [
    ".env",
    "notes.md",
    "data/Corals.csv",
    "data/.cache/corals",
    "node_modules/corals/a.js",
  ]) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    // Each file contains its own path, by which its content can be recognised after a move or a
    // copy.
    writeFileSync(join(root, path), path);
  }
});
afterEach(() => rmSync(dirname(root), { recursive: true }));

test("a folder shows what its user works with, links included", async () => {
  symlinkSync("data", join(root, "link"));
  symlinkSync("nowhere", join(root, "lost"));
  const entries = unpackEntries(await listFolder(root, "/"));
  // Dot files are left out and the order is by name. A link counts as a file even if it leads to a
  // folder.
  expect(entries.map(({ name, kind }) => `${name} ${kind}`)).toEqual([
    "data dir",
    "link file",
    "lost file",
    "node_modules dir",
    "notes.md file",
  ]);
  // The time is that of the link's target, in whole milliseconds. A link that leads nowhere is
  // listed without time and size.
  expect(entries[1]?.mtime).toBe(Math.floor(statSync(join(root, "data")).mtimeMs));
  expect(entries[2]).toEqual({ name: "lost", path: "lost", kind: "file" });
  // The size is the length of the text "data/Corals.csv", 15 bytes. The hidden .cache folder
  // beside it isn't listed.
  expect(unpackEntries(await listFolder(root, "data"))).toMatchObject([
    { path: "data/Corals.csv", size: 15 },
  ]);
  await expect(listFolder(root, "../..")).rejects.toThrow("Path escapes workspace root: ../..");
});

test("a search finds paths in any case, folders first, and stays out of what tools fill", async () => {
  const find = async (query: string) => (await askDisk("searchFiles", root, query)).map(({ path }) => path);
  // Blanks around the query are cut off. The matching paths in .cache and node_modules are not
  // reported.
  expect(await find(" CORALS ")).toEqual(["data/Corals.csv"]);
  expect(await find("a")).toEqual(["data", "data/Corals.csv"]);
  // The folder itself can be found, though its contents are not searched.
  expect(await find("node_mod")).toEqual(["node_modules"]);
  expect(await find(" ")).toEqual([]);
  for (let index = 0; index < 250; index++) writeFileSync(join(root, "data", `many-${index}`), "");
  // 250 files match, and the answer is cut at 200.
  expect(await find("many")).toHaveLength(200);
});

// All of these come down to the root once they are resolved, so comparing the bare text wouldn't
// be enough.
test.each(["", "/", ".", "data/..", "//"])("the workspace itself survives a removal of %j", async (path) => {
  await expect(removeFile(root, path)).rejects.toThrow("The workspace's own folder");
  await expect(renameFile(root, path, "other")).rejects.toThrow("The workspace's own folder");
  expect(readdirSync(root)).toContain("notes.md");
});

test("a rename never replaces anything", async () => {
  await expect(renameFile(root, "notes.md", "data/Corals.csv")).rejects.toThrow(
    'There is already something named "Corals.csv".',
  );
  await renameFile(root, "notes.md", "data/Notes.md");
  expect(readFileSync(join(root, "data/Notes.md"), "utf8")).toBe("notes.md");
  await removeFile(root, "data");
  // Removing what has already gone is no error.
  await removeFile(root, "data");
  expect(existsSync(join(root, "data"))).toBe(false);
});

test("a file is saved where the user says, or not at all", async () => {
  const offered: string[] = [];
  // Plays the save dialog: it notes the name that was suggested and answers with a place, or with
  // null for a cancel.
  const choose = (place: string | null) => async (name: string) => {
    offered.push(name);
    return place;
  };
  const copy = join(dirname(root), "copy.md");
  expect(await saveFileAs(root, "notes.md", "", choose(null))).toBe("canceled");
  expect(existsSync(copy)).toBe(false);
  expect(await saveFileAs(root, "notes.md", "my notes.md", choose(copy))).toBe("saved");
  expect(readFileSync(copy, "utf8")).toBe("notes.md");
  // An empty suggestion falls back to the file's own name.
  expect(offered).toEqual(["notes.md", "my notes.md"]);
  await expect(saveFileAs(root, "data", "", choose(copy))).rejects.toThrow("not a file: data");
});
