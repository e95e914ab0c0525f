/** What a folder says about its entries. Waits for the disk, so it runs beside the host. */
import { readdirSync, statSync } from "node:fs";
import { relative, resolve, sep } from "node:path";
import type { PackedEntries } from "#bridge/packed-entries.ts";
import { resolveWithinRoot } from "./resolve-within-root.ts";

export const isHidden = (name: string): boolean => name.startsWith(".");

export function readNames(root: string, path: string) {
  const folder = resolveWithinRoot(root, path);
  const entries = readdirSync(folder, { withFileTypes: true }).filter(({ name }) => !isHidden(name));
  const inRoot = relative(resolve(root), folder);
  return {
    folder,
    prefix: inRoot && inRoot + sep,
    names: entries.map(({ name }) => name),
    folders: entries.flatMap((entry, index) => (entry.isDirectory() ? [index] : [])),
  };
}

/** Follows links; one that leads nowhere has neither size nor time. */
export function readSizes(folder: string, names: string[]): Pick<PackedEntries, "sizes" | "mtimes"> {
  // Joined by hand: with thousands of names the path functions can be felt.
  const found = names.map((name) => statOrNull(folder + sep + name));
  return {
    sizes: found.map((file) => file?.size ?? null),
    mtimes: found.map((file) => (file ? Math.floor(file.mtimeMs) : null)),
  };
}

function statOrNull(path: string) {
  try {
    return statSync(path);
  } catch {
    return null;
  }
}
