import { Worker } from "node:worker_threads";
import { threadScript } from "../build.ts";

export const VERIFY_CONCURRENCY = 4;
const PROGRESS_INTERVAL_MS = 5000;

export interface Digest {
  size: number;
  sha256: string;
}

export interface HashedFile extends Digest {
  /** The file's place in the list. */
  index: number;
  statMs: number;
  hashMs: number;
}

export interface HashProgress {
  completedFiles: number;
  completedBytes: number;
  totalFiles: number;
}

/** What the threads share. */
export interface HashJob {
  files: string[];
  /** What each file should be; no thread takes another file once one of them differs. */
  expected: Digest[] | undefined;
  counters: Record<"taken" | "doneFiles" | "doneBytes", BigInt64Array>;
}

/**
 * Reads and hashes files in threads of their own, in the order of the list: with the biggest first, no thread is left
 * with one of them at the end.
 */
export async function hashFiles(
  files: string[],
  onProgress: (progress: HashProgress) => void = () => undefined,
  expected?: Digest[],
): Promise<HashedFile[]> {
  const counters = { taken: newCounter(), doneFiles: newCounter(), doneBytes: newCounter() };
  const workerData: HashJob = { files, expected, counters };
  const timer = setInterval(() => {
    onProgress({
      completedFiles: Number(counters.doneFiles[0]),
      completedBytes: Number(counters.doneBytes[0]),
      totalFiles: files.length,
    });
  }, PROGRESS_INTERVAL_MS);
  const threads = Array.from(
    { length: Math.min(VERIFY_CONCURRENCY, files.length) },
    () => new Worker(threadScript("integrity/hash-worker"), { workerData }),
  );
  try {
    const hashed = await Promise.all(threads.map(resultOf));
    return hashed.flat().sort((a, b) => a.index - b.index);
  } finally {
    clearInterval(timer);
    for (const thread of threads) thread.terminate();
  }
}

function resultOf(thread: Worker): Promise<HashedFile[]> {
  return new Promise((resolve, reject) => {
    thread.once("message", resolve);
    thread.once("error", reject);
  });
}

function newCounter(): BigInt64Array {
  return new BigInt64Array(new SharedArrayBuffer(BigInt64Array.BYTES_PER_ELEMENT));
}
