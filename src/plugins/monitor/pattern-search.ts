/*
 * Matches regular expressions against a text in a worker thread, so that a pattern that backtracks
 * for long can't block the main one. findPatterns numbers each search, stores its promise in a
 * shared map and posts it; the worker's answer is brought back to that promise by the number. One
 * worker serves all searches: it starts with the first, ends after an idle time, and is started
 * anew when needed. Should it break, whatever is still waiting is rejected.
 */
import { Worker } from "node:worker_threads";

/** Nobody has searched for this long: the thread ends. */
const IDLE_LIMIT_MS = 120_000;

interface Search {
  id: number;
  patterns: string[];
  text: string;
  limitMs: number;
}

type Answer = { id: number; found: (string | null)[] } | { id: number; error: string };

const TOO_SLOW = "too slow";
/**
 * Searches without an answer yet, by id. An entry leaves when its answer comes or the worker
 * breaks; an empty map is the condition for starting the idle timer.
 */
const waiting = new Map<number, PromiseWithResolvers<(string | null)[]>>();
let thread: Worker | undefined;
let idle: NodeJS.Timeout | undefined;
let lastId = 0;

/** The text that each pattern finds first, searched for in a thread of its own. Fails when that takes too long. */
export function findPatterns(patterns: string[], text: string, limitMs: number): Promise<(string | null)[]> {
  // Must come before posting, or a timer from the last search could end the thread in the middle
  // of this one.
  clearTimeout(idle);
  thread ??= startThread();
  const search: Search = { id: ++lastId, patterns, text, limitMs };
  const answer = Promise.withResolvers<(string | null)[]>();
  waiting.set(search.id, answer);
  // The worker takes one message at a time and limitMs counts from the start of its own run, so a
  // search queued behind others can take longer than its limit.
  thread.postMessage(search);
  return answer.promise;
}

function startThread(): Worker {
  // The function's source text becomes the worker's program. It can't close over TOO_SLOW, so the
  // value goes in as a JSON literal.
  const started = new Worker(`(${searchForOthers})(${JSON.stringify(TOO_SLOW)})`, { eval: true });
  // An idle or busy worker doesn't keep the process from exiting.
  started.unref();
  started.on("message", (answer: Answer) => {
    const search = waiting.get(answer.id);
    waiting.delete(answer.id);
    if ("found" in answer) search?.resolve(answer.found);
    else search?.reject(new Error(answer.error === TOO_SLOW ? SLOW_PATTERN : answer.error));
    if (waiting.size === 0) idle = setTimeout(endThread, IDLE_LIMIT_MS).unref();
  });
  started.on("error", (error) => {
    // Cleared so that the next findPatterns starts a new worker instead of posting to the dead
    // one.
    thread = undefined;
    for (const search of waiting.values()) search.reject(error);
    waiting.clear();
  });
  return started;
}

function endThread(): void {
  void thread?.terminate();
  thread = undefined;
}

const SLOW_PATTERN =
  "The patterns take too long to match. Use simple literal alternations like SUCCEEDED|FAILED, without nested quantifiers.";

/** Runs alone in its thread, so it reaches nothing of this file. */
function searchForOthers(tooSlow: string): void {
  const { parentPort } = process.getBuiltinModule("node:worker_threads");
  const { createContext, runInContext } = process.getBuiltinModule("node:vm");
  parentPort?.on("message", ({ id, patterns, text, limitMs }: Search) => {
    try {
      // For the text "SUCCEEDED", the patterns FAILED and SUCC give [null, "SUCC"]. An empty match
      // stays "" and differs from null. Without flags, ^ and $ stand for the ends of the whole
      // text.
      const code = "patterns.map((pattern) => new RegExp(pattern).exec(text)?.[0] ?? null)";
      // The limit covers all patterns together. Patterns and text enter as globals of the context,
      // so nothing in them is read as code.
      const found = runInContext(code, createContext({ patterns, text }), { timeout: limitMs });
      parentPort.postMessage({ id, found: [...found] });
    } catch (error) {
      // A malformed pattern lands here too, and its syntax error message goes back to the caller.
      const { code, message } = error as NodeJS.ErrnoException;
      parentPort.postMessage({ id, error: code === "ERR_SCRIPT_EXECUTION_TIMEOUT" ? tooSlow : message });
    }
  });
}
