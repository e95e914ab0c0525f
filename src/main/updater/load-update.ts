/**
 * Looks for an update, or loads it: a process of its own for as long as that takes, so that the host stays small and its
 * windows never wait. It writes each file as it arrives, and the next try goes on where this one has ended.
 */
import { createHash } from "node:crypto";
import {
  chmodSync,
  constants,
  copyFileSync,
  createReadStream,
  createWriteStream,
  existsSync,
  linkSync,
  mkdirSync,
  statSync,
} from "node:fs";
import { access, mkdir, open, rename, rm, rmdir, stat, statfs } from "node:fs/promises";
import { setPriority } from "node:os";
import { dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { createZstdDecompress, zstdDecompressSync } from "node:zlib";
import semver from "semver";
import type { FacilityEvent } from "./facility.ts";
import {
  FEED_NOTE_NAME,
  type FeedFile,
  type FeedNote,
  feedFileName,
  filesBelow,
  parseFeedNote,
  parseFileList,
  sha512Of,
} from "./feed.ts";

export interface LoadRequest {
  operation: "check" | "download";
  feedUrl: string;
  currentVersion: string;
  /** Holds a folder for each version. */
  programFolder: string;
  /** The running version, whose files the next one shares; absent where the program runs from source. */
  installed?: string;
}

type Report = (event: FacilityEvent) => void;

const OSS_MULTI_RANGE_HEADER_NAME = "x-oss-multi-range-behavior";
const OSS_MULTI_RANGE_HEADER_VALUE = "multi-range";
const PARTIAL_CONTENT = 206;
const NICENESS = 10;
const PARALLEL_LOADS = 4;
const SILENCE_LIMIT_MS = 60_000;
const PROGRESS_INTERVAL_MS = 250;
/** A program with a full disk works badly, so this much stays free. */
const SPARE_BYTES = 100 * 1024 * 1024;

async function run(request: LoadRequest, report: Report): Promise<void> {
  const note = parseFeedNote(await (await ask(request.feedUrl, FEED_NOTE_NAME)).text());
  if (!semver.gt(note.version, request.currentVersion)) report({ type: "not-available" });
  else if (request.operation === "check") await offer(note, request, report);
  else await load(note, request, report);
}

/** Nobody should wait for a download that can't be installed. */
async function offer(
  { version, releaseNotes }: FeedNote,
  request: LoadRequest,
  report: Report,
): Promise<void> {
  await makeLoadingFolder(request);
  // Unless an earlier try has left something in it.
  await rmdir(loadingFolder(request)).catch(() => undefined);
  report({ type: "available", version, ...(typeof releaseNotes === "string" && { releaseNotes }) });
}

async function load(note: FeedNote, request: LoadRequest, report: Report): Promise<void> {
  const { feedUrl, programFolder, installed } = request;
  const unfinished = loadingFolder(request);
  const place = join(programFolder, note.version);
  await makeLoadingFolder(request);
  // Finding out what is missing takes a while.
  report({ type: "progress", percent: 0, bytesPerSecond: 0, transferred: 0, total: 0 });
  const files = await readFileList(note, feedUrl);

  const findHere = indexFiles([unfinished, place, ...(installed ? [installed] : [])]);
  const sources = new Map<string, string>();
  const missing = new Map<string, FeedFile>();
  for (const file of files) {
    if (sources.has(file.sha512) || missing.has(file.sha512)) continue;
    const found = findHere(file);
    if (found) sources.set(file.sha512, found);
    else missing.set(file.sha512, file);
  }
  await checkRoom(unfinished, [...missing.values()]);

  const progress = createProgress([...missing.values()], report);
  const rest = missing.values();
  const work = async () => {
    for (const file of rest) {
      sources.set(file.sha512, await loadFile(file, feedUrl, join(unfinished, file.sha512), progress));
    }
  };
  await Promise.all(Array.from({ length: PARALLEL_LOADS }, work));

  const whole = join(unfinished, "version");
  await rm(whole, { recursive: true, force: true });
  for (const file of files) placeFile(sources.get(file.sha512) ?? "", join(whole, file.path), file);
  await rm(place, { recursive: true, force: true });
  await rename(whole, place);
  // Otherwise a power cut could leave the name of the folder without what is in it.
  await flush(programFolder);
  await rm(unfinished, { recursive: true, force: true });
  report({ type: "downloaded", version: note.version });
}

async function makeLoadingFolder(request: LoadRequest): Promise<void> {
  await mkdir(request.programFolder, { recursive: true });
  // Making both at once would hide the reason where the disk can't be written to.
  await access(request.programFolder, constants.W_OK);
  await mkdir(loadingFolder(request), { recursive: true });
}

function loadingFolder({ programFolder }: LoadRequest): string {
  return join(programFolder, ".loading");
}

async function readFileList(note: FeedNote, feedUrl: string): Promise<FeedFile[]> {
  const name = feedFileName(note.files);
  const list = zstdDecompressSync(Buffer.from(await (await ask(feedUrl, name)).arrayBuffer()));
  if (createHash("sha512").update(list).digest("hex") !== note.files) throw damaged(name);
  return parseFileList(list.toString());
}

/** Finds a file by its contents below these folders. Its name alone proves nothing: disks forget, too. */
function indexFiles(folders: string[]): (file: FeedFile) => string | undefined {
  const bySize = new Map<number, string[]>();
  for (const folder of folders.filter(existsSync)) {
    for (const path of filesBelow(folder)) {
      const file = join(folder, path);
      const { size } = statSync(file);
      const alike = bySize.get(size);
      if (alike) alike.push(file);
      else bySize.set(size, [file]);
    }
  }
  const digests = new Map<string, string>();
  const digestOf = (file: string) => {
    const digest = digests.get(file) ?? sha512Of(file);
    digests.set(file, digest);
    return digest;
  };
  return ({ path, size, sha512 }) => {
    const hasSameName = (file: string) => file.endsWith(`/${path}`);
    const alike = bySize.get(size) ?? [];
    return [...alike.filter(hasSameName), ...alike].find((file) => digestOf(file) === sha512);
  };
}

async function checkRoom(folder: string, missing: FeedFile[]): Promise<void> {
  const needed = missing.reduce((sum, { size, compressedSize }) => sum + size + compressedSize, SPARE_BYTES);
  const { bavail, bsize } = await statfs(folder);
  if (bavail * bsize < needed) {
    throw new Error(`ENOSPC: the update needs ${Math.ceil(needed / 1e6)} MB of free space in ${folder}`);
  }
}

/** Answers where the file lies once it's whole and proved. What has arrived of it so far stays for the next try. */
async function loadFile(file: FeedFile, feedUrl: string, place: string, progress: Progress): Promise<string> {
  const compressed = `${place}.part`;
  let from = await stat(compressed).then(
    ({ size }) => size,
    () => 0,
  );
  if (from > file.compressedSize) from = 0;
  if (from < file.compressedSize || from === 0) {
    const answer = await ask(feedUrl, feedFileName(file.sha512), from);
    if (answer.status !== PARTIAL_CONTENT) from = 0;
    progress(from, "earlier");
    await pipeline(receive(answer, progress), createWriteStream(compressed, { flags: from > 0 ? "a" : "w" }));
  } else {
    progress(from, "earlier");
  }
  const unproved = `${place}.whole`;
  try {
    await pipeline(
      createReadStream(compressed),
      createZstdDecompress(),
      createWriteStream(unproved, { flush: true }),
    );
    if (sha512Of(unproved) !== file.sha512) throw damaged(file.path);
  } catch (error) {
    // Short of room it is still good.
    if ((error as NodeJS.ErrnoException).code !== "ENOSPC") await rm(compressed, { force: true });
    await rm(unproved, { force: true });
    throw error;
  }
  await rename(unproved, place);
  await rm(compressed);
  return place;
}

/** Shares what is there already: two versions weigh little more than one. */
function placeFile(source: string, place: string, { executable }: FeedFile): void {
  mkdirSync(dirname(place), { recursive: true });
  const mode = executable ? 0o755 : 0o644;
  if ((statSync(source).mode & 0o777) === mode) {
    try {
      linkSync(source, place);
      return;
    } catch {
      // Not every disk can do it.
    }
  }
  copyFileSync(source, place, constants.COPYFILE_FICLONE);
  chmodSync(place, mode);
}

async function ask(feedUrl: string, name: string, from = 0): Promise<Response> {
  const address = new URL(name, feedUrl.endsWith("/") ? feedUrl : `${feedUrl}/`);
  if (!isTrustworthy(address)) throw new Error(`The feed must be reached by https: ${address}`);
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(new Error("ETIMEDOUT")), SILENCE_LIMIT_MS);
  try {
    const answer = await fetch(address, {
      // It could lead to an address without https.
      redirect: "error",
      signal: silence.signal,
      headers: {
        // Compressed once more on the way, a file could not be gone on with.
        "accept-encoding": "identity",
        [OSS_MULTI_RANGE_HEADER_NAME]: OSS_MULTI_RANGE_HEADER_VALUE,
        ...(from > 0 && { range: `bytes=${from}-` }),
      },
    });
    if (!answer.ok) throw new Error(`HttpError: ${answer.status} for ${name}`);
    return answer;
  } finally {
    clearTimeout(timer);
  }
}

/** Nothing but the connection vouches for the feed. Nobody else is on this machine's own. */
function isTrustworthy({ protocol, hostname }: URL): boolean {
  return protocol === "https:" || ["localhost", "127.0.0.1", "[::1]"].includes(hostname);
}

async function* receive(answer: Response, progress: Progress): AsyncGenerator<Uint8Array> {
  const reader = (answer.body as ReadableStream<Uint8Array>).getReader();
  for (;;) {
    const { done, value } = await withinLimit(reader.read());
    if (done) return;
    progress(value.length);
    yield value;
  }
}

async function withinLimit<T>(answer: Promise<T>): Promise<T> {
  const silence = Promise.withResolvers<never>();
  const timer = setTimeout(
    () => silence.reject(new Error("ETIMEDOUT: the feed has fallen silent")),
    SILENCE_LIMIT_MS,
  );
  try {
    return await Promise.race([answer, silence.promise]);
  } finally {
    clearTimeout(timer);
  }
}

/** Told how many more bytes are here, and whether an earlier try has loaded them. */
type Progress = (bytes: number, when?: "earlier") => void;

function createProgress(missing: FeedFile[], report: Report): Progress {
  const total = missing.reduce((sum, { compressedSize }) => sum + compressedSize, 0);
  const start = performance.now();
  let transferred = 0;
  let transferredNow = 0;
  let reportedAt = Number.NEGATIVE_INFINITY;
  return (bytes, when) => {
    transferred += bytes;
    if (!when) transferredNow += bytes;
    const now = performance.now();
    if (now - reportedAt < PROGRESS_INTERVAL_MS && transferred < total) return;
    reportedAt = now;
    const seconds = Math.max(now - start, 1) / 1000;
    const percent = total === 0 ? 100 : (transferred / total) * 100;
    report({ type: "progress", percent, bytesPerSecond: transferredNow / seconds, transferred, total });
  };
}

async function flush(folder: string): Promise<void> {
  const handle = await open(folder);
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}

function damaged(name: string): Error {
  return new Error(`What the feed has sent is damaged: ${name}`);
}

/** With what lies behind it: the words of a failed request say nothing else. */
function wholeMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const { code } = error as NodeJS.ErrnoException;
  const message = code && !error.message.includes(code) ? `${code}: ${error.message}` : error.message;
  return error.cause ? `${message}: ${wholeMessage(error.cause)}` : message;
}

if (import.meta.main) {
  const tell = (event: FacilityEvent) => process.send?.(event);
  process.once("disconnect", () => process.exit());
  setPriority(NICENESS);
  const [request = ""] = process.argv.slice(2);
  try {
    await run(JSON.parse(request), tell);
  } catch (error) {
    tell({ type: "error", message: wholeMessage(error) });
  }
  process.channel?.unref();
}
