/** A thread that waits for the disk while pages browse their workspaces. */
import { parentPort } from "node:worker_threads";
import { errorText } from "../log/bounded-fields.ts";
import type { Answer, Question } from "./disk-threads.ts";
import { readNames, readSizes } from "./folder-entries.ts";
import { searchFiles } from "./search-files.ts";

/**
 * The names of these functions are what askDisk sends, so renaming one changes the message too.
 */
const OPERATIONS = { readNames, readSizes, searchFiles };

export type Operations = typeof OPERATIONS;

parentPort?.on("message", async ({ id, operation, args }: Question) => {
  let answer: Answer;
  try {
    // The cast is needed because the link between operation and args, which askDisk's signature
    // enforces, is lost in Question. Functions that return a promise and those that don't both
    // work with the await.
    answer = { id, result: await (OPERATIONS[operation] as (...args: unknown[]) => unknown)(...args) };
  } catch (error) {
    answer = { id, error: errorText(error) };
  }
  parentPort?.postMessage(answer);
});
