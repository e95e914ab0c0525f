/** For rows of both editions: what isn't there reads as empty. */
import { isPlainObject } from "#transcript/values.ts";

export type PlatformRow = Record<string, unknown>;

export function asRecord(value: unknown): PlatformRow {
  return isPlainObject(value) ? value : {};
}

export function asString(value: unknown): string {
  return typeof value === "string" ? value : "";
}

/** The first list that stands under one of the names. */
export function pickArray(record: PlatformRow, names: readonly string[]): PlatformRow[] {
  const found = names.map((name) => record[name]).find(Array.isArray);
  return (found ?? []).map(asRecord);
}
