import { cp, lstat, readdir } from "node:fs/promises";
import { join } from "node:path";
import { contentGuard } from "./content-guard.ts";

/** Copies nothing of a folder that holds something that mustn't be in a skill. */
export async function copySkill(source: string, folder: string): Promise<void> {
  const look = contentGuard();
  for (const path of await readdir(source, { recursive: true })) {
    const found = await lstat(join(source, path));
    look({ path, isLink: found.isSymbolicLink(), bytes: found.isDirectory() ? 0 : found.size });
  }
  await cp(source, folder, { recursive: true });
}
