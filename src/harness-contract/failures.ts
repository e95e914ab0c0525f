import type { FailureValues } from "#service-api/failures.ts";

export interface FailureOptions {
  code?: string | undefined;
  values?: FailureValues | undefined;
  cause?: unknown;
}

/** A failure that pages say in the user's language: by the code's text, with the values in its gaps. */
export class CodedFailure extends Error {
  readonly code: string | undefined;
  readonly values: FailureValues | undefined;

  /** The message is English. It is for the log, and for pages that have no text for the code. */
  constructor(message: string, { code, values, cause }: FailureOptions = {}) {
    super(message, { cause });
    this.code = code;
    this.values = values;
  }
}

export type FailureStatus = 400 | 403 | 404 | 409 | 413 | 502 | 503;

/** What a route answers with when it can't do what it was asked for. */
export class ServiceFailure extends CodedFailure {
  override name = "ServiceFailure";
  readonly status: FailureStatus;

  constructor(status: FailureStatus, message: string, options?: FailureOptions) {
    super(message, options);
    this.status = status;
  }
}
