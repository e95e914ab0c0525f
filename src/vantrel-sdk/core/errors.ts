/** What every failure of the client is: callers branch on the code, agents read the message. */
export class VantrelError extends Error {
  readonly code: string;
  declare readonly details?: unknown;

  constructor(
    code: string,
    message: string,
    { cause, details }: { cause?: unknown; details?: unknown } = {},
  ) {
    super(message, cause === undefined ? undefined : { cause });
    this.name = "VantrelError";
    this.code = code;
    if (details !== undefined) this.details = details;
  }
}

interface ApiErrorFields {
  statusCode?: number;
  /** The platform's own code. */
  apiCode?: string | number;
  requestId?: string;
  service?: string;
  action?: string;
  responseMetadata?: Record<string, unknown>;
}

/** A call to the platform failed. Fields without a value are absent, so that they don't show in what agents read. */
export class VantrelApiError extends VantrelError {
  declare readonly statusCode?: number;
  declare readonly apiCode?: string | number;
  declare readonly requestId?: string;
  declare readonly service?: string;
  declare readonly action?: string;
  declare readonly responseMetadata?: Record<string, unknown>;

  constructor(
    message: string,
    { cause, details, ...fields }: ApiErrorFields & { cause?: unknown; details?: unknown } = {},
  ) {
    super("API_ERROR", message, { cause, details });
    this.name = "VantrelApiError";
    for (const [name, value] of Object.entries(fields)) {
      if (value !== undefined) Object.defineProperty(this, name, { value, enumerable: true });
    }
  }
}

/** Something answers at that address, and it isn't just out of order. */
export function isForeignAnswer(error: unknown): boolean {
  return error instanceof VantrelApiError && error.statusCode !== undefined && error.statusCode < 500;
}

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** Absent where the failure names none. */
export function codeOf(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null | undefined)?.code;
  return typeof code === "string" ? code : undefined;
}
