import type { FileEntry } from "./desktop.ts";

/** A folder's entries on their way to the page, a third as long: folders with thousands of files are no rarity. */
export interface PackedEntries {
  /** What stands before each name in its path. */
  prefix: string;
  /** Separated by the one character that no name can have. */
  names: string;
  /** Which of them are folders. */
  folders: number[];
  sizes: (number | null)[];
  mtimes: (number | null)[];
}

/** Travels to the page as text, so it may use nothing from outside itself. */
export function unpackEntries({ prefix, names, folders, sizes, mtimes }: PackedEntries): FileEntry[] {
  if (sizes.length === 0) return [];
  const isFolder = new Set(folders);
  return names.split("/").map((name, index) => {
    const [size, mtime] = [sizes[index], mtimes[index]];
    return {
      name,
      path: prefix + name,
      kind: isFolder.has(index) ? "dir" : "file",
      ...(typeof size === "number" && { size }),
      ...(typeof mtime === "number" && { mtime }),
    };
  });
}
