/*
 * Lists one folder by way of the disk threads: the names come first, then their sizes and times in
 * parallel shares.
 */
import type { PackedEntries } from "#bridge/packed-entries.ts";
import { askDisk, DISK_THREADS } from "./disk-threads.ts";

/** What lies in a folder of the workspace, without hidden entries. */
export async function listFolder(root: string, path: string): Promise<PackedEntries> {
  const { folder, prefix, names, folders } = await askDisk("readNames", root, path);
  // With 10 names and 4 threads a share is 3: the parts hold 3, 3, 3 and 1.
  const share = Math.ceil(names.length / DISK_THREADS);
  const found = await Promise.all(
    Array.from({ length: DISK_THREADS }, (_, part) =>
      askDisk("readSizes", folder, names.slice(part * share, (part + 1) * share)),
    ),
  );
  // Promise.all keeps the order of the parts, so each size and time lines up with its name.
  return {
    prefix,
    names: names.join("/"),
    folders,
    sizes: found.flatMap(({ sizes }) => sizes),
    mtimes: found.flatMap(({ mtimes }) => mtimes),
  };
}
