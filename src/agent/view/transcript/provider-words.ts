/*
 * Replaces the JSON record inside an error text with the message it holds and keeps the text
 * around it; without a readable message the error comes back unchanged.
 */
import { isPlainObject, nonEmptyString } from "#transcript/values.ts";

/** What a model provider has answered, without the record that it came in. */
export function providerWords(error: string): string {
  const start = error.indexOf("{");
  const end = error.lastIndexOf("}") + 1;
  const words = start < 0 ? undefined : messageIn(error.slice(start, end));
  if (!words) return error;
  const [before, after] = [error.slice(0, start), error.slice(end)];
  const isSaid = before.includes(words);
  // `Error(429 ): {"message":"Slow down"}` becomes "Error (429): Slow down"; words already said
  // before the record aren't repeated.
  return `${before}${isSaid ? "" : words}${after}`.replace(/ *\((\d{3}) *\)/, " ($1)").trim();
}

function messageIn(json: string): string | undefined {
  try {
    const record: unknown = JSON.parse(json);
    if (!isPlainObject(record)) return undefined;
    const told = isPlainObject(record.error) ? record.error.message : (record.message ?? record.error);
    return nonEmptyString(told);
  } catch {
    return undefined;
  }
}
