/*
 * Extracts a zip archive in two passes over one open file: the first collects the entries and
 * shows each to a content guard, the second writes them one after another. A throw in the first
 * pass therefore leaves the folder untouched. Failures reach the caller as a ServiceFailure, and
 * an archive that was opened is closed in the end either way.
 */
import { createWriteStream } from "node:fs";
import { mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { type Entry, openPromise, type ZipFile } from "yauzl";
import { ServiceFailure } from "#harness-contract/failures.ts";
import { contentGuard } from "./content-guard.ts";

const FILE_KIND = 0o170000;
const LINK = 0o120000;
const EXECUTABLE = 0o111;

/** Unpacks nothing of a package that holds something dangerous. The library refuses paths that lead out of the folder. */
export async function unpack(file: string, folder: string): Promise<void> {
  const zip = await openZip(file);
  try {
    const entries: Entry[] = [];
    const look = contentGuard();
    for await (const entry of zip.eachEntry()) {
      entries.push(entry);
      const isLink = (modeOf(entry) & FILE_KIND) === LINK;
      look({ path: entry.fileName, isLink, bytes: entry.uncompressedSize });
    }
    for (const entry of entries) await write(zip, entry, folder);
  } catch (cause) {
    throw cause instanceof ServiceFailure ? cause : unreadable(cause);
  } finally {
    zip.close();
  }
}

async function openZip(file: string): Promise<ZipFile> {
  try {
    // Without autoClose: false the library would close the file after the last entry, before the
    // second pass opens its streams.
    return await openPromise(file, { lazyEntries: true, autoClose: false });
  } catch (cause) {
    throw unreadable(cause);
  }
}

async function write(zip: ZipFile, entry: Entry, folder: string): Promise<void> {
  const path = join(folder, entry.fileName);
  if (entry.fileName.endsWith("/")) return void (await mkdir(path, { recursive: true }));
  await mkdir(dirname(path), { recursive: true });
  const mode = modeOf(entry) & EXECUTABLE ? 0o755 : 0o644;
  // With "wx" an entry whose path exists already, such as a second one of the same name, fails
  // instead of overwriting.
  await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(path, { flags: "wx", mode }));
}

/**
 * The upper 16 bits hold the Unix mode: 0o120777 masked with FILE_KIND gives 0o120000, a link.
 */
const modeOf = (entry: Entry) => entry.externalFileAttributes >>> 16;

function unreadable(cause: unknown): ServiceFailure {
  const words = (cause as Error).message;
  return new ServiceFailure(400, `The package can't be read: ${words}`, {
    code: "skill_package_unreadable",
    values: { words },
    cause,
  });
}
