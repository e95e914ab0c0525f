/**
 * A feed offers one version of the program: a note names it and the list of its files; the files lie beside it,
 * compressed, each named by its contents. So an update loads only what the installed version doesn't have.
 */
import { createHash } from "node:crypto";
import { closeSync, openSync, readdirSync, readSync } from "node:fs";
import { join } from "node:path";
import semver from "semver";
import { parse, stringify } from "yaml";
import { isSafeRelativePath } from "../integrity/manifest.ts";

/** What the feed says first; small, since every running program asks for it again and again. */
export interface FeedNote {
  version: string;
  /** Digest of the list of files. */
  files: string;
  releaseNotes?: string;
}

export interface FeedFile {
  path: string;
  size: number;
  sha512: string;
  /** What it weighs on the way. */
  compressedSize: number;
  executable?: true;
}

const CHUNK_BYTES = 1024 * 1024;
const SHA512_HEX = /^[0-9a-f]{128}$/;

export const FEED_NOTE_NAME = `latest-${process.platform}-${process.arch}.yml`;

/** The name under which a file lies in the feed. */
export function feedFileName(sha512: string): string {
  return `${sha512}.zst`;
}

export function writeFeedNote(note: FeedNote): string {
  return stringify(note);
}

export function parseFeedNote(text: string): FeedNote {
  const note: Partial<FeedNote> | null = parse(text);
  if (!semver.valid(note?.version) || !SHA512_HEX.test(String(note?.files))) {
    throw new Error(`${FEED_NOTE_NAME} of the feed is damaged`);
  }
  return note as FeedNote;
}

export function parseFileList(text: string): FeedFile[] {
  const files: FeedFile[] = JSON.parse(text);
  for (const { path, size, sha512, compressedSize } of files) {
    const isSound =
      isSafeRelativePath(path) &&
      SHA512_HEX.test(sha512) &&
      [size, compressedSize].every(Number.isSafeInteger);
    if (!isSound) throw new Error(`The feed's list of files is damaged: ${path}`);
  }
  return files;
}

/** The files below a folder, by their paths in it. */
export function filesBelow(folder: string): string[] {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1))
    .sort();
}

/** Whoever calls it has nothing else to do meanwhile: thousands of small files would wait more than they are read. */
export function sha512Of(path: string): string {
  const hash = createHash("sha512");
  const chunk = Buffer.allocUnsafe(CHUNK_BYTES);
  const file = openSync(path, "r");
  try {
    for (let length = readSync(file, chunk); length > 0; length = readSync(file, chunk)) {
      hash.update(chunk.subarray(0, length));
    }
  } finally {
    closeSync(file);
  }
  return hash.digest("hex");
}
