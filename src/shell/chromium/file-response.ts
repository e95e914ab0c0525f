/*
 * Turns a file on disk into a status, headers and a body. The `Range` header is first read against
 * the file's size, and that decides between a 416 without a body, one read into memory, and a
 * stream. The open handle is closed on each of these paths, by the code itself or by the stream
 * when it ends.
 */
import { open } from "node:fs/promises";
import { extname } from "node:path";
import { Readable } from "node:stream";
import type { SchemeRequest, SchemeResponse } from "../port.ts";

/** Up to this size one read is quicker than a stream, and the file need not stay open. */
const WHOLE_FILE_BYTES = 16 * 1024 * 1024;

const MEDIA_TYPES: Record<string, string> = {
  ".avif": "image/avif",
  ".bcmap": "application/octet-stream",
  ".css": "text/css; charset=utf-8",
  ".csv": "text/csv; charset=utf-8",
  ".gif": "image/gif",
  ".htm": "text/html; charset=utf-8",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".map": "application/json; charset=utf-8",
  ".md": "text/markdown; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".mp3": "audio/mpeg",
  ".mp4": "video/mp4",
  ".otf": "font/otf",
  ".pdf": "application/pdf",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".ttf": "font/ttf",
  ".txt": "text/plain; charset=utf-8",
  ".wasm": "application/wasm",
  ".webm": "video/webm",
  ".webmanifest": "application/manifest+json",
  ".webp": "image/webp",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".xml": "text/xml; charset=utf-8",
};

/** A file of the disk as an answer, or the part of it that the request names. */
export async function readFileResponse(path: string, request: SchemeRequest): Promise<SchemeResponse> {
  const file = await open(path);
  const { size } = await file.stat();
  const headers: Record<string, string> = {
    "content-type": MEDIA_TYPES[extname(path).toLowerCase()] ?? "application/octet-stream",
    "accept-ranges": "bytes",
  };
  const range = requestedRange(request.headers.range, size);
  if (range === "unsatisfiable") {
    await file.close();
    return { status: 416, headers: { ...headers, "content-range": `bytes */${size}` } };
  }
  if (!range && size <= WHOLE_FILE_BYTES) {
    const body = await file.readFile().finally(() => file.close());
    return { status: 200, headers, body };
  }
  // An empty file never gets here with an end of -1: without a range it is read whole above, and
  // with one it is unsatisfiable.
  const { start, end } = range ?? { start: 0, end: size - 1 };
  // Both ends are inclusive, hence the 1: bytes 0 to 99 are 100 bytes.
  headers["content-length"] = String(end - start + 1);
  if (range) headers["content-range"] = `bytes ${start}-${end}/${size}`;
  const body = Readable.toWeb(file.createReadStream({ start, end })) as ReadableStream<Uint8Array>;
  return { status: range ? 206 : 200, headers, body };
}

/** The bytes that a `Range` header asks for; several ranges at once are answered with the whole file. */
function requestedRange(header: string | undefined, size: number) {
  const [, first = "", last = ""] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  // The parts are still text here, so a first byte of "0" counts as given.
  if (!first && !last) return undefined;
  // With a size of 1000, `bytes=200-` gives 200 to 999, `bytes=-300` gives 700 to 999, and
  // `bytes=-5000` starts at 0.
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  // Of 1000 bytes, `bytes=0-4999` ends at 999, while `bytes=1000-` starts past that end and
  // becomes unsatisfiable.
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start > end ? "unsatisfiable" : { start, end };
}
