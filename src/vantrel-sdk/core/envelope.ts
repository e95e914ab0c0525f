/*
 * Tells the platform's wrapped answers from other bodies and turns refusals into a
 * `VantrelApiError` that carries the status, the request id and the platform's own code. The
 * envelope check has to come before the success check, because only then is there a `code` to
 * judge. Both error builders send that code through the same filter.
 */
import type { Response } from "undici";
import { VantrelApiError } from "./errors.ts";
import { isRecord } from "./values.ts";

/** How the platform wraps every answer but those of the private edition's actions. */
export interface ApiEnvelope {
  code: unknown;
  data?: unknown;
  message?: unknown;
}

/** Refusals may leave out `data`. */
export function isApiResponse(body: unknown): body is ApiEnvelope {
  // `{ code: 1 }` alone doesn't pass, `{ code: 1, message: "x" }` does.
  return isRecord(body) && "code" in body && ("data" in body || "message" in body);
}

export function isSuccessCode(code: unknown): boolean {
  return code === 0 || code === "0";
}

/** Text that isn't JSON stays text: a gateway's own page says more than nothing. */
export async function readBody(response: Response): Promise<unknown> {
  // A body can be read only once, so it is taken as text first and is still at hand when parsing
  // fails.
  const text = await response.text();
  if (!text) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

export function envelopeError(
  message: string,
  response: Response,
  details?: unknown,
  apiCode?: unknown,
): VantrelApiError {
  return new VantrelApiError(message, {
    statusCode: response.status,
    requestId: requestIdOf(response),
    details,
    apiCode: platformCode(apiCode),
  });
}

export function apiErrorFromGenerated(body: unknown, response: Response | undefined): VantrelApiError {
  // `{ message: 5, error_description: "expired" }` yields "expired"; a body that is plain text is
  // itself the message.
  const told = isRecord(body) ? [body.message, body.error_description].find(isText) : body || undefined;
  return new VantrelApiError(
    (isText(told) ? told : undefined) ?? (response?.statusText || "Vantrel API request failed"),
    {
      statusCode: response?.status,
      requestId: response && requestIdOf(response),
      apiCode: isRecord(body) ? platformCode(body.code) : undefined,
      details: body,
    },
  );
}

export function requestIdOf(response: Response): string | undefined {
  return response.headers.get("x-request-id") || undefined;
}

export function platformCode(code: unknown): string | number | undefined {
  // Anything else becomes undefined, which the error then leaves out.
  return isText(code) || typeof code === "number" ? code : undefined;
}

function isText(value: unknown): value is string {
  return typeof value === "string";
}
