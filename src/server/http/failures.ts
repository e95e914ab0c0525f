import type { Context, ErrorHandler } from "hono";
import { HTTPException } from "hono/http-exception";
import type { ServiceErrorBody } from "#service-api/conversations.ts";
import { describeError, type Log } from "../process/log.ts";

export type FailureStatus = 400 | 403 | 404 | 409 | 413 | 502 | 503;

/** A failure that the user is told about in these words. */
export class ServiceFailure extends Error {
  override name = "ServiceFailure";
  readonly status: FailureStatus;
  readonly code: string | undefined;

  constructor(status: FailureStatus, message: string, options: { code?: string; cause?: unknown } = {}) {
    super(message, { cause: options.cause });
    this.status = status;
    this.code = options.code;
  }
}

/** Agents fail in their own words, and those are what helps the user. */
export async function answerFromAgent<T>(answer: Promise<T>): Promise<T> {
  try {
    return await answer;
  } catch (cause) {
    if (cause instanceof ServiceFailure) throw cause;
    throw new ServiceFailure(502, describeError(cause), { cause });
  }
}

export function answerFailures(log: Log): ErrorHandler {
  return (error, c) => {
    if (error instanceof ServiceFailure) {
      return c.json(failureBody(error.message, error.code), error.status);
    }
    if (error instanceof HTTPException) return c.json(failureBody(error.message), error.status);
    log.error({ method: c.req.method, path: c.req.path, error: error.stack ?? String(error) }, "http.failed");
    return c.json(failureBody("Something went wrong in the background service. Its log tells more."), 500);
  };
}

export function answerUnknownPath(c: Context): Response {
  return c.json(failureBody(`There is nothing at ${c.req.path}.`), 404);
}

export function failureBody(error: string, code?: string): ServiceErrorBody {
  return code ? { error, code } : { error };
}
