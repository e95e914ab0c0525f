import { Worker } from "node:worker_threads";
import { threadScript } from "../build.ts";
import type { Operations } from "./browse-worker.ts";

/** Nobody has looked at files for this long: the thread ends, and takes the memory of long lists with it. */
const IDLE_LIMIT_MS = 20_000;

export interface Question {
  id: number;
  operation: keyof Operations;
  root: string;
  /** A path or a query. */
  what: string;
}

export type Answer = { id: number; result: unknown } | { id: number; error: string };

const waiting = new Map<number, PromiseWithResolvers<unknown>>();
let thread: Worker | undefined;
let idle: NodeJS.Timeout | undefined;
let lastId = 0;

/**
 * Lists a folder or searches one. Thousands of look-ups take long when each goes through the runtime's own queue, and
 * would hold up everything else in the host when it made them itself.
 */
export function browse<Name extends keyof Operations>(
  operation: Name,
  root: string,
  what: string,
): Promise<Awaited<ReturnType<Operations[Name]>>> {
  clearTimeout(idle);
  thread ??= startThread();
  const question: Question = { id: ++lastId, operation, root, what };
  const answer = Promise.withResolvers<unknown>();
  waiting.set(question.id, answer);
  thread.postMessage(question);
  return answer.promise as never;
}

function startThread(): Worker {
  const started = new Worker(threadScript("workspace-files/browse-worker"));
  started.unref();
  started.on("message", (answer: Answer) => {
    const question = waiting.get(answer.id);
    waiting.delete(answer.id);
    if ("error" in answer) question?.reject(new Error(answer.error));
    else question?.resolve(answer.result);
    if (waiting.size === 0) idle = setTimeout(end, IDLE_LIMIT_MS).unref();
  });
  started.on("error", (error) => {
    end();
    for (const question of waiting.values()) question.reject(error);
    waiting.clear();
  });
  return started;

  function end(): void {
    thread = undefined;
    started.terminate();
  }
}
