import { createHash } from "node:crypto";
import { lstatSync, readdirSync, readFileSync, realpathSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import type { SettingsFile } from "#service-api/folder-settings.ts";

/** What is larger is known by its times: nobody waits until it is read. */
const READ_LIMIT_BYTES = 1_000_000;
/** Means nothing to an agent, but some write it into files that begin without it. */
const SCHEMA_LINE = /^\s*\{(\s*"\$schema":\s*"[^"\\]*",)?/;

/** What there is at these places in the folder and in those above it, where agents look too. */
export function findSettingsFiles(folder: string, places: string[]): SettingsFile[] {
  const home = homedir();
  // Some agents go by the folder's name, others by where it really lies.
  const above = [...foldersFrom(folder, home), ...foldersFrom(realPath(folder), realPath(home))];
  return [...new Set(above.map(realPath))]
    .flatMap((each) => places.flatMap((place) => filesAt(join(each, place))))
    .flatMap((path) => describeFile(path) ?? []);
}

/** Undefined when there is none that anybody could read. */
export function describeFile(path: string): SettingsFile | undefined {
  return unlessUnreadable(() => {
    const found = statSync(path);
    const isRead = found.isFile() && found.size <= READ_LIMIT_BYTES;
    const content = isRead
      ? readFileSync(path, "latin1").replace(SCHEMA_LINE, "{")
      : `${found.ino} ${found.size} ${found.ctimeMs}`;
    return { path, digest: createHash("sha256").update(content, "latin1").digest("hex") };
  });
}

export function realPath(path: string): string {
  return unlessUnreadable(() => realpathSync.native(path)) ?? path;
}

/** The user's home and what is above it are left out: only he himself puts settings there. */
function foldersFrom(folder: string, home: string): string[] {
  const parent = dirname(folder);
  return folder === home || folder === parent ? [] : [folder, ...foldersFrom(parent, home)];
}

/** A link to a folder stands for itself, since it could lead through the whole disk. */
function filesAt(path: string): string[] {
  const found = unlessUnreadable(() => lstatSync(path, { throwIfNoEntry: false }));
  if (!found?.isDirectory()) return found ? [path] : [];
  const entries = unlessUnreadable(() => readdirSync(path, { recursive: true, withFileTypes: true })) ?? [];
  return entries
    .filter((entry) => !entry.isDirectory())
    .map(({ parentPath, name }) => join(parentPath, name));
}

/** What the user can't read, his agents can't either. */
function unlessUnreadable<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}
