/** The service answered a call with a failure. */
export class AcpHttpError extends Error {
  override name = "AcpHttpError";
  readonly status: number;
  /** As it was read: JSON, else text, else nothing. */
  readonly body: unknown;
  readonly code: string | undefined;
  /** What the service says to the user. */
  readonly backendMessage: string | undefined;

  constructor(method: string, path: string, status: number, body: unknown) {
    super(`${method} ${path} failed with status ${status}`);
    this.status = status;
    this.body = body;
    this.code = textField(body, "code");
    this.backendMessage = textField(body, "error");
  }
}

/** The text of a failure for the user, the service's own words first. */
export function getErrorMessage(error: unknown): string | undefined {
  if (error instanceof AcpHttpError) return error.backendMessage ?? error.message;
  return error instanceof Error ? error.message : undefined;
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

export function textField(body: unknown, field: string): string | undefined {
  if (typeof body !== "object" || body === null) return undefined;
  const value = (body as Record<string, unknown>)[field];
  return typeof value === "string" ? value : undefined;
}
