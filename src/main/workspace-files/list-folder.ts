import { readdirSync, statSync } from "node:fs";
import { relative, resolve, sep } from "node:path";
import type { FileEntry } from "#bridge/desktop.ts";
import { resolveWithinRoot } from "./resolve-within-root.ts";

export const isHidden = (name: string): boolean => name.startsWith(".");

/** What lies in a folder of the workspace, without hidden entries. Waits for the disk, so it runs beside the host. */
export function listFolder(root: string, path: string): FileEntry[] {
  const folder = resolveWithinRoot(root, path);
  const inRoot = relative(resolve(root), folder);
  // Joined by hand: with thousands of names the path functions can be felt.
  const prefix = inRoot && inRoot + sep;
  return readdirSync(folder, { withFileTypes: true })
    .filter(({ name }) => !isHidden(name))
    .map((entry) => ({
      name: entry.name,
      path: prefix + entry.name,
      kind: entry.isDirectory() ? "dir" : "file",
      ...sizeAndTime(folder + sep + entry.name),
    }));
}

/** A link can lead nowhere; it's listed all the same. */
function sizeAndTime(path: string): Pick<FileEntry, "size" | "mtime"> {
  try {
    const { size, mtimeMs } = statSync(path);
    return { size, mtime: Math.floor(mtimeMs) };
  } catch {
    return {};
  }
}
