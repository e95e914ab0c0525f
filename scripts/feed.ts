/**
 * Writes the feed from which installed programs update themselves to the version that has been built. Its folder goes
 * to a web server as it is; what earlier versions have left in it stays, since programs may still be loading that.
 */
import { createReadStream, createWriteStream } from "node:fs";
import { mkdir, rename, rm, stat, writeFile } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { basename, join, resolve } from "node:path";
import { pipeline } from "node:stream/promises";
import { constants, createZstdCompress } from "node:zlib";
import {
  FEED_NOTE_NAME,
  type FeedFile,
  feedFileName,
  filesBelow,
  sha512Of,
  writeFeedNote,
} from "#main/updater/feed.ts";
import { buildProgram, PROGRAM_DIR, VERSION } from "./build.ts";

/** Beyond it, files hardly get smaller and take several times as long. */
const COMPRESSION_LEVEL = 9;

export interface FeedOptions {
  /** The version to offer: its folder, named by it. */
  version: string;
  feed: string;
  releaseNotes?: string;
  level?: number;
}

export async function writeFeed({
  version,
  feed,
  releaseNotes,
  level = COMPRESSION_LEVEL,
}: FeedOptions): Promise<FeedFile[]> {
  await mkdir(feed, { recursive: true });
  const paths = filesBelow(version);
  const files: FeedFile[] = [];
  const rest = paths.entries();
  const work = async () => {
    for (const [index, path] of rest)
      files[index] = { path, ...(await placeFile(join(version, path), feed, level)) };
  };
  await Promise.all(Array.from({ length: availableParallelism() }, work));
  const list = join(feed, "files.json");
  await writeFile(list, JSON.stringify(files));
  const { sha512 } = await placeFile(list, feed, level);
  await rm(list);
  // Last of all: from now on programs ask for the rest.
  const note = join(feed, FEED_NOTE_NAME);
  const text = writeFeedNote({
    version: basename(version),
    files: sha512,
    ...(releaseNotes && { releaseNotes }),
  });
  await writeFile(`${note}.new`, text);
  await rename(`${note}.new`, note);
  return files;
}

async function placeFile(file: string, feed: string, level: number): Promise<Omit<FeedFile, "path">> {
  const { size, mode } = await stat(file);
  const sha512 = sha512Of(file);
  const place = join(feed, feedFileName(sha512));
  const present = await stat(place).catch(() => undefined);
  if (!present) {
    // Two files can have the same contents.
    const unfinished = `${place}.${Math.random()}`;
    const compress = createZstdCompress({ params: { [constants.ZSTD_c_compressionLevel]: level } });
    await pipeline(createReadStream(file), compress, createWriteStream(unfinished));
    await rename(unfinished, place);
  }
  const { size: compressedSize } = present ?? (await stat(place));
  return { size, sha512, compressedSize, ...(mode & 0o100 && { executable: true }) };
}

if (import.meta.main) {
  const [folder = join(PROGRAM_DIR, "..", "feed"), releaseNotes] = process.argv.slice(2);
  await buildProgram();
  const files = await writeFeed({
    version: join(PROGRAM_DIR, VERSION),
    feed: resolve(folder),
    ...(releaseNotes && { releaseNotes }),
  });
  const megabytes = files.reduce((sum, { compressedSize }) => sum + compressedSize, 0) / 1e6;
  console.log(
    `${resolve(folder)} offers version ${VERSION}: ${files.length} files, ${megabytes.toFixed(0)} MB`,
  );
}
