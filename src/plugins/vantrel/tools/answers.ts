/** What agents read: the result of a call, or why it has failed. */
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import { VantrelApiError, VantrelError } from "#vantrel-sdk/core/errors.ts";
import type { ToolDefinition } from "./definition.ts";

/**
 * Compared exactly, case included, so each spelling needs an entry of its own.
 */
const CREDENTIAL_KEYS = [
  "Authorization",
  "authorization",
  "access_token",
  "accessToken",
  "refresh_token",
  "refreshToken",
  "password",
  "api_key",
  "apiKey",
  "client_secret",
  "clientSecret",
];
const REDACTED_VALUE = "[REDACTED]";

/** Keys that a tool reveals stand in its result: that is what it was called for. */
export function successToolResult({ artifact }: ToolDefinition, result: unknown): CallToolResult {
  // The link is an addition: the text always comes first, and without a link it is the whole
  // content.
  const link = linkOf(artifact, result);
  return { content: [{ type: "text", text: stringifyResult(result) }, ...(link ? [link] : [])] };
}

export function errorToolResult(error: unknown): CallToolResult {
  return { isError: true, content: [{ type: "text", text: stringifyToolError(error) }] };
}

function linkOf(artifact: ToolDefinition["artifact"], result: unknown) {
  try {
    return artifact?.(result);
  } catch {
    // What the call has done stands without a link.
    return undefined;
  }
}

function stringifyResult(result: unknown): string {
  // Strings go out as they are, without JSON quotes. `JSON.stringify` gives undefined for
  // undefined, hence the fallback to "null".
  return typeof result === "string" ? result : (json(result) ?? "null");
}

export function stringifyToolError(error: unknown): string {
  try {
    if (error instanceof VantrelError) return stringifyStructuredToolError(error);
    if (!(error instanceof Error)) return String(error);
    // An error's own message and stack aren't enumerable, so a plain `new Error("x")` has no keys
    // and is told as `x`. With a cause or an added field it becomes a JSON object.
    const saysMore = error.cause !== undefined || Object.keys(error).length > 0;
    return saysMore ? json(toJsonValue(error)) : error.message;
  } catch {
    // Formatting can itself throw, for instance in a getter of the error, and the agent must still
    // get an answer.
    return error instanceof Error ? error.message : "Unable to format tool error";
  }
}

function stringifyStructuredToolError(error: VantrelError): string {
  const { code, message, cause, details } = error;
  // For other errors these fields stay undefined, and `JSON.stringify` leaves them out.
  const answer = error instanceof VantrelApiError ? error : undefined;
  return json(
    toJsonValue({
      code,
      message,
      cause,
      status_code: answer?.statusCode,
      api_code: answer?.apiCode,
      request_id: answer?.requestId,
      service: answer?.service,
      action: answer?.action,
      response_metadata: answer?.responseMetadata,
      details,
    }),
  );
}

function json(value: unknown): string {
  // `JSON.stringify` throws on a bigint, so 12n is written as the string "12".
  return JSON.stringify(value, (_, part) => (typeof part === "bigint" ? String(part) : part), 2);
}

/** Failures carry whatever the platform has answered, and what was sent to it: circles, and secrets. */
function toJsonValue(value: unknown, path: readonly object[] = []): unknown {
  if (typeof value === "function") return `[Function${value.name && `: ${value.name}`}]`;
  if (typeof value === "symbol") return String(value);
  if (typeof value !== "object" || value === null) return value;
  // `toISOString` throws on an invalid date.
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? "Invalid Date" : value.toISOString();
  // The path holds only the objects around this one. In `{ a: x, b: x }` both are written out;
  // only an object inside itself is cut.
  if (path.includes(value)) return "[Circular]";
  const inside = [...path, value];
  if (Array.isArray(value)) return value.map((item) => toJsonValue(item, inside));
  // Read by name because the spread below copies only own enumerable properties, which would lose
  // an error's message.
  const { name, message, cause } = value as Error;
  const told = value instanceof Error ? { name, message, ...(cause !== undefined && { cause }) } : {};
  const record = { ...told, ...value };
  return Object.fromEntries(
    Object.entries(record).map(([key, part]) => [
      key,
      CREDENTIAL_KEYS.includes(key) ? REDACTED_VALUE : toJsonValue(part, inside),
    ]),
  );
}
