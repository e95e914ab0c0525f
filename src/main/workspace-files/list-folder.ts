import { stat } from "node:fs";
import { readdir } from "node:fs/promises";
import { join, relative, resolve } from "node:path";
import type { FileEntry } from "#bridge/desktop.ts";
import { resolveWithinRoot } from "./resolve-within-root.ts";

export const isHidden = (name: string): boolean => name.startsWith(".");

/** What lies in a folder of the workspace, without hidden entries. */
export async function listFolder(root: string, path: string): Promise<FileEntry[]> {
  const folder = resolveWithinRoot(root, path);
  const inRoot = relative(resolve(root), folder);
  const entries = (await readdir(folder, { withFileTypes: true })).filter(({ name }) => !isHidden(name));
  return Promise.all(
    entries.map(async (entry) => ({
      name: entry.name,
      path: join(inRoot, entry.name),
      kind: entry.isDirectory() ? ("dir" as const) : ("file" as const),
      ...(await sizeAndTime(join(folder, entry.name))),
    })),
  );
}

/** By callback, since a folder can hold thousands of files: the promise of the file system takes four times as long. */
function sizeAndTime(path: string): Promise<Pick<FileEntry, "size" | "mtime">> {
  return new Promise((done) => {
    // A link can lead nowhere; it's listed all the same.
    stat(path, (error, file) => done(error ? {} : { size: file.size, mtime: file.mtimeMs }));
  });
}
