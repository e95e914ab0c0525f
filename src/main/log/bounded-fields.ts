/** Keeps every log entry small and readable, whatever somebody hands in. */

export type LogFields = Record<string, unknown>;

const MAX_STRING_LENGTH = 4000;
const MAX_ARRAY_ITEMS = 50;
const MAX_OBJECT_KEYS = 80;
const MAX_DEPTH = 4;

/** Members that every entry has of its own. */
const RESERVED = new Set(["time", "level", "msg", "scope", "commit", "startupId", "mainPid", "mainUptimeMs"]);

/**
 * The log's writer spreads these fields over members of its own, so a caller's "time" becomes
 * "field_time" and can't replace the real one. The number of fields at this level isn't limited;
 * each value is bounded by itself.
 */
export function normalizeFields(fields: LogFields): LogFields {
  return Object.fromEntries(
    Object.entries(fields).map(([name, value]) => [
      RESERVED.has(name) ? `field_${name}` : name,
      normalizeValue(value),
    ]),
  );
}

export function normalizeValue(value: unknown, depth = 0): unknown {
  // Errors go before other objects, because their message and stack aren't enumerable and
  // Object.entries would miss them.
  if (value instanceof Error) return cutTexts(serializeError(value));
  // JSON.stringify throws on a bigint.
  if (typeof value === "bigint") return value.toString();
  if (typeof value === "string") return cut(value);
  if (typeof value !== "object" || value === null) return value;
  // This also ends a cycle. The value itself has depth 0, so in {a: {b: {c: {d: {}}}}} the object
  // under d is replaced.
  if (depth >= MAX_DEPTH) return "[max-depth]";
  if (Array.isArray(value)) {
    const items = value.slice(0, MAX_ARRAY_ITEMS).map((item) => normalizeValue(item, depth + 1));
    // Of 53 items, 50 stay and "[truncated 3 items]" follows as the last one.
    const left = value.length - MAX_ARRAY_ITEMS;
    return left > 0 ? [...items, `[truncated ${left} items]`] : items;
  }
  const members = Object.entries(value);
  const kept = members
    .slice(0, MAX_OBJECT_KEYS)
    .map(([name, member]) => [name, normalizeValue(member, depth + 1)]);
  const left = members.length - MAX_OBJECT_KEYS;
  if (left > 0) kept.push(["__truncatedKeys", left]);
  return Object.fromEntries(kept);
}

/** A failure as a plain record. */
export function serializeError(failure: unknown): { message: string; name?: string; stack?: string } {
  if (!(failure instanceof Error)) return { message: String(failure) };
  const { name, message, stack, cause } = failure;
  // A missing stack or cause leaves no member behind. The cause is only kept as text, without a
  // stack of its own.
  return { name, message, ...(stack && { stack }), ...(cause !== undefined && { cause: String(cause) }) };
}

export function errorText(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure);
}

function cutTexts(record: Record<string, string | undefined>): LogFields {
  return Object.fromEntries(Object.entries(record).map(([name, text]) => [name, text && cut(text)]));
}

function cut(text: string): string {
  // The note comes on top of the limit: 4010 characters become the first 4000 and "…[truncated 10
  // chars]".
  const left = text.length - MAX_STRING_LENGTH;
  return left > 0 ? `${text.slice(0, MAX_STRING_LENGTH)}…[truncated ${left} chars]` : text;
}
