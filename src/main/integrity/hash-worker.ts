/** One of several threads that share a list of files: each takes the next one that nobody has taken. */
import { createHash } from "node:crypto";
import { closeSync, fstatSync, openSync, readSync } from "node:fs";
import { setPriority } from "node:os";
import { parentPort, workerData } from "node:worker_threads";
import type { HashedFile, HashJob } from "./hash-files.ts";

const CHUNK_BYTES = 1024 * 1024;
/** Whatever opens the window goes first; with much more, a busy machine would keep the service waiting for long. */
const NICENESS = 5;

const { files, expected, counters } = workerData as HashJob;
const chunk = Buffer.allocUnsafe(CHUNK_BYTES);
const hashed: HashedFile[] = [];

// On Linux this holds for the calling thread alone.
if (process.platform === "linux") setPriority(NICENESS);

for (;;) {
  const index = Number(Atomics.add(counters.taken, 0, 1n));
  const path = files[index];
  if (path === undefined) break;
  const file = hashFile(index, path);
  hashed.push(file);
  Atomics.add(counters.doneFiles, 0, 1n);
  Atomics.add(counters.doneBytes, 0, BigInt(file.size));
  const wanted = expected?.[index] ?? file;
  if (file.size !== wanted.size || file.sha256 !== wanted.sha256) {
    Atomics.store(counters.taken, 0, BigInt(files.length));
  }
}
parentPort?.postMessage(hashed);

function hashFile(index: number, path: string): HashedFile {
  const start = performance.now();
  const file = openSync(path, "r");
  try {
    const { size } = fstatSync(file);
    const hashStart = performance.now();
    const hash = createHash("sha256");
    for (let length = readSync(file, chunk); length > 0; length = readSync(file, chunk)) {
      hash.update(chunk.subarray(0, length));
    }
    const sha256 = hash.digest("hex");
    return { index, size, sha256, statMs: hashStart - start, hashMs: performance.now() - hashStart };
  } finally {
    closeSync(file);
  }
}
