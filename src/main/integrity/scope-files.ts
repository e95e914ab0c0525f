/*
 * Turns an integrity scope into the list of file paths that the manifest has to match. The scope's
 * folder is walked recursively, and the names found are joined with "/" behind the scope's own
 * path. The filter then drops the native files left to another check, either by name ending or by
 * the first bytes of each file. Every step works on the same sorted list, so a format found for an
 * index belongs to the file at that index.
 */
import { open, readdir } from "node:fs/promises";
import { join } from "node:path";
import { VERIFY_CONCURRENCY } from "./hash-files.ts";
import { type IntegrityScope, resolveManifestEntry } from "./manifest.ts";

const WINDOWS_NATIVE_RESOURCE_EXTENSIONS = [".exe", ".dll", ".node"];
const NATIVE_MAGIC_LENGTH = 4;
/**
 * Lower-case hex, the form that Buffer's toString gives, so a plain comparison is enough.
 */
const MACH_O_MAGICS = "cafebabe bebafeca cafebabf bfbafeca feedface cefaedfe feedfacf cffaedfe".split(" ");

type NativeBinaryFormat = "pe" | "elf" | "mach-o";
const PLATFORM_FORMATS: Partial<Record<NodeJS.Platform, NativeBinaryFormat>> = {
  darwin: "mach-o",
  linux: "elf",
  win32: "pe",
};

/** The files that the manifest must list for a scope, sorted. */
export async function collectScopePaths(
  resourceRoot: string,
  { path, filter }: IntegrityScope,
  platform: NodeJS.Platform = process.platform,
): Promise<string[]> {
  const files = (await listFiles(resolveManifestEntry(resourceRoot, path), path)).sort();
  if (filter === "non-authenticode-signed") {
    return files.filter(
      (file) => !WINDOWS_NATIVE_RESOURCE_EXTENSIONS.some((ending) => file.endsWith(ending)),
    );
  }
  if (filter === "non-platform-native") {
    const formats = await detectFormats(files.map((file) => resolveManifestEntry(resourceRoot, file)));
    // On linux an ELF file is dropped, while a PE file or a text file, whose format is undefined,
    // stays in the list.
    return files.filter((_file, index) => formats[index] !== PLATFORM_FORMATS[platform]);
  }
  return files;
}

export function detectNativeBinaryFormat(start: Buffer): NativeBinaryFormat | undefined {
  const magic = start.toString("hex");
  if (magic.startsWith("4d5a")) return "pe";
  // The whole text must match here, so a file of fewer than four bytes is never taken for ELF or
  // Mach-O; for PE the first two bytes suffice.
  if (magic === "7f454c46") return "elf";
  return MACH_O_MAGICS.includes(magic) ? "mach-o" : undefined;
}

async function listFiles(folder: string, name: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const link = entries.find((entry) => entry.isSymbolicLink());
  // What it leads to could change without the folder showing it.
  if (link) throw new Error(`symbolic link in resource integrity scope: ${join(folder, link.name)}`);
  const inside = entries.map(async (entry) => {
    const path = `${name}/${entry.name}`;
    if (entry.isDirectory()) return listFiles(join(folder, entry.name), path);
    // Sockets, pipes and devices add nothing to the list.
    return entry.isFile() ? [path] : [];
  });
  return (await Promise.all(inside)).flat();
}

async function detectFormats(files: string[]): Promise<(NativeBinaryFormat | undefined)[]> {
  const formats: (NativeBinaryFormat | undefined)[] = [];
  // All workers draw from this one iterator, so each file is read once and no more than
  // VERIFY_CONCURRENCY are open at a time.
  const rest = files.entries();
  const work = async () => {
    for (const [index, file] of rest) formats[index] = detectNativeBinaryFormat(await readStart(file));
  };
  await Promise.all(Array.from({ length: VERIFY_CONCURRENCY }, work));
  return formats;
}

async function readStart(path: string): Promise<Buffer> {
  // The handle is closed on leaving, also when the read throws.
  await using file = await open(path);
  const { buffer, bytesRead } = await file.read(Buffer.alloc(NATIVE_MAGIC_LENGTH));
  // Without the cut, a short file would seem to continue with the zeros of the buffer.
  return buffer.subarray(0, bytesRead);
}
