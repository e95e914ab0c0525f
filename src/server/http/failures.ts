import type { Context, ErrorHandler } from "hono";
import { HTTPException } from "hono/http-exception";
import { CodedFailure, ServiceFailure } from "#harness-contract/failures.ts";
import type { FailureWords } from "#service-api/failures.ts";
import { describeError, type Log } from "../process/log.ts";

/** Agents fail in their own words, and those are what helps the user. */
export async function answerFromAgent<T>(answer: Promise<T>): Promise<T> {
  try {
    return await answer;
  } catch (cause) {
    if (cause instanceof ServiceFailure) throw cause;
    const { error, ...words } = failureWords(cause);
    throw new ServiceFailure(502, error, { ...words, cause });
  }
}

export function answerFailures(log: Log): ErrorHandler {
  return (error, c) => {
    if (error instanceof ServiceFailure) {
      return c.json({ ...failureWords(error), error: error.message }, error.status);
    }
    if (error instanceof HTTPException) return c.json({ error: error.message }, error.status);
    log.error({ method: c.req.method, path: c.req.path, error: error.stack ?? String(error) }, "http.failed");
    const words: FailureWords = {
      error: "Something went wrong in the background service. Its log tells more.",
      code: "service_fault",
    };
    return c.json(words, 500);
  };
}

export function answerUnknownPath(c: Context): Response {
  const words: FailureWords = { error: `There is nothing at ${c.req.path}.` };
  return c.json(words, 404);
}

/** What a page is told of a failure. Only failures of our own have a code: others have errors with codes, too. */
export function failureWords(error: unknown): FailureWords {
  const { code, values } = error instanceof CodedFailure ? error : {};
  return { error: describeError(error), ...(code && { code }), ...(values && { values }) };
}
