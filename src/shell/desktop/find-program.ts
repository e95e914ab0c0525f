/*
 * Looks up programs in the folders of PATH, in their order, so the first match wins.
 */
import { accessSync, constants, statSync } from "node:fs";
import { delimiter, join } from "node:path";

/** Where PATH leads for this program's name, if anywhere. */
export function findProgram(name: string): string | undefined {
  const folders = (process.env.PATH ?? "").split(delimiter).filter(Boolean);
  return folders.map((folder) => join(folder, name)).find(isProgram);
}

export function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    // Folders can carry the execute permission too, so that check alone isn't enough.
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
