import type { FailureValues, FailureWords } from "#service-api/failures.ts";
import { failureText, readFailure } from "./failure-text.ts";

/** The service answered a call with a failure. */
export class AcpHttpError extends Error {
  override name = "AcpHttpError";
  readonly status: number;
  /** As it was read: JSON, else text, else nothing. */
  readonly body: unknown;
  readonly code: string | undefined;
  readonly values: FailureValues | undefined;
  /** What the service says to the user, in English. */
  readonly backendMessage: string | undefined;

  constructor(method: string, path: string, status: number, body: unknown) {
    super(`${method} ${path} failed with status ${status}`);
    this.status = status;
    this.body = body;
    const { error, code, values } = readFailure(body);
    this.code = code;
    this.values = values;
    this.backendMessage = error;
  }
}

/** What a browser says when a call got no answer. */
const NO_ANSWER = /failed to fetch|fetch failed|network ?error/i;

/** The text of a failure in the user's language; whoever else had a hand in it is quoted as he said it. */
export function getErrorMessage(error: unknown): string | undefined {
  if (!(error instanceof Error)) return undefined;
  if (error instanceof TypeError && NO_ANSWER.test(error.message)) {
    return failureText({ error: error.message, code: "service_unreachable" });
  }
  const { code, values } = error as Partial<FailureWords>;
  const words = error instanceof AcpHttpError ? error.backendMessage : undefined;
  return failureText({ error: words ?? error.message, code, values });
}

export function isDuplicateWorkspacePathError(error: unknown): boolean {
  return error instanceof AcpHttpError && error.code === "duplicate_workspace_path";
}

/** True when asking again can't help: the request itself is at fault, not the moment. */
export function isNonRetryableHttpError(error: unknown): boolean {
  if (!(error instanceof AcpHttpError)) return false;
  const { status } = error;
  return status >= 400 && status < 500 && status !== 408 && status !== 429;
}
