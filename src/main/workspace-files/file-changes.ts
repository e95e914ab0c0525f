/** What pages may do to the files of a workspace. */
import { copyFile, lstat, rename, rm, stat } from "node:fs/promises";
import { basename, resolve } from "node:path";
import { resolveWithinRoot } from "./resolve-within-root.ts";

export async function renameFile(root: string, path: string, newPath: string): Promise<void> {
  const from = resolveBelowRoot(root, path);
  const to = resolveBelowRoot(root, newPath);
  if (await isTaken(to, from)) throw new Error(`There is already something named "${basename(to)}".`);
  await rename(from, to);
}

export async function removeFile(root: string, path: string): Promise<void> {
  await rm(resolveBelowRoot(root, path), { recursive: true, force: true });
}

/** Copies a file to the place that the user chooses, who is offered the name. */
export async function saveFileAs(
  root: string,
  path: string,
  name: string,
  choosePlace: (suggestedName: string) => Promise<string | null>,
): Promise<"saved" | "canceled"> {
  const file = resolveWithinRoot(root, path);
  if (!(await stat(file)).isFile()) throw new Error(`not a file: ${path}`);
  const place = await choosePlace(name || basename(file));
  if (!place) return "canceled";
  await copyFile(file, place);
  return "saved";
}

/** An empty path names the workspace's own folder, which nobody means to lose. */
function resolveBelowRoot(root: string, path: string): string {
  const absolute = resolveWithinRoot(root, path);
  if (absolute === resolve(root)) throw new Error("The workspace's own folder can't be renamed or removed.");
  return absolute;
}

/** A rename would silently replace what is there. Some systems find a file under its name in another case, too. */
async function isTaken(place: string, from: string): Promise<boolean> {
  const there = await lstat(place).catch(() => undefined);
  if (!there) return false;
  if (place.toLowerCase() !== from.toLowerCase()) return true;
  const own = await lstat(from);
  return there.ino !== own.ino || there.dev !== own.dev;
}
