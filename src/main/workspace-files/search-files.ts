import { type Dirent, readdirSync } from "node:fs";
import { join, resolve } from "node:path";
import { setImmediate } from "node:timers/promises";
import type { FileMatch } from "#bridge/desktop.ts";
import { isHidden } from "./folder-entries.ts";

const MAX_MATCHES = 200;
const NEVER_ENTERED = new Set(["node_modules", ".git"]);

/** Files and folders whose path below `root` contains the query, in any case; a folder comes before what is in it. */
export async function searchFiles(root: string, query: string): Promise<FileMatch[]> {
  const wanted = query.trim().toLowerCase();
  const matches: FileMatch[] = [];
  if (!wanted) return matches;
  const top = resolve(root);

  async function walk(folder: string): Promise<void> {
    // Whoever lists a folder meanwhile doesn't wait for the end of the search.
    await setImmediate();
    for (const entry of readFolder(join(top, folder))) {
      if (matches.length >= MAX_MATCHES) return;
      if (isHidden(entry.name)) continue;
      const { name } = entry;
      const path = join(folder, name);
      const isFolder = entry.isDirectory();
      if (path.toLowerCase().includes(wanted)) matches.push({ name, path, kind: isFolder ? "dir" : "file" });
      if (isFolder && !NEVER_ENTERED.has(name)) await walk(path);
    }
  }
  await walk("");
  return matches;
}

/** A folder that is closed to this user has nothing to show. */
function readFolder(path: string): Dirent[] {
  try {
    return readdirSync(path, { withFileTypes: true });
  } catch {
    return [];
  }
}
