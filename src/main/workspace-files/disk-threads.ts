import { Worker } from "node:worker_threads";
import { threadScript } from "../build.ts";
import type { Operations } from "./disk-worker.ts";

/** How many threads look at the same time. */
export const DISK_THREADS = 2;
/** Nobody has looked at files for this long: the threads end, and take the memory of long lists with them. */
const IDLE_LIMIT_MS = 20_000;

export interface Question {
  id: number;
  operation: keyof Operations;
  args: unknown[];
}

export type Answer = { id: number; result: unknown } | { id: number; error: string };

const waiting = new Map<number, PromiseWithResolvers<unknown>>();
let threads: Worker[] = [];
let idle: NodeJS.Timeout | undefined;
let lastId = 0;

/**
 * Thousands of look-ups take long when each goes through the runtime's own queue, and would hold up everything else in
 * the host when it made them itself.
 */
export function askDisk<Name extends keyof Operations>(
  operation: Name,
  ...args: Parameters<Operations[Name]>
): Promise<Awaited<ReturnType<Operations[Name]>>> {
  clearTimeout(idle);
  if (threads.length === 0) threads = Array.from({ length: DISK_THREADS }, startThread);
  const question: Question = { id: ++lastId, operation, args };
  const answer = Promise.withResolvers<unknown>();
  waiting.set(question.id, answer);
  threads[question.id % DISK_THREADS]?.postMessage(question);
  return answer.promise as never;
}

function startThread(): Worker {
  const thread = new Worker(threadScript("workspace-files/disk-worker"));
  thread.unref();
  thread.on("message", (answer: Answer) => {
    const question = waiting.get(answer.id);
    waiting.delete(answer.id);
    if ("error" in answer) question?.reject(new Error(answer.error));
    else question?.resolve(answer.result);
    if (waiting.size === 0) idle = setTimeout(endThreads, IDLE_LIMIT_MS).unref();
  });
  thread.on("error", (error) => {
    endThreads();
    for (const question of waiting.values()) question.reject(error);
    waiting.clear();
  });
  return thread;
}

function endThreads(): void {
  for (const thread of threads) thread.terminate();
  threads = [];
}
