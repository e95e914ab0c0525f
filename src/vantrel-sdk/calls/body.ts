import { isRecord, type Wire } from "../core/values.ts";

/** Options that some call takes, by the table that names them on the wire. Their values are the platform's business. */
export type Given<Table> = { [Option in keyof Table]?: unknown };

/** The options under the platform's names. What the caller left out isn't sent; null, false, 0 and "" are. */
export function named<Table extends Record<string, string>>(table: Table, options: Given<Table>): Wire {
  return compactRecord(
    Object.fromEntries(Object.entries(table).map(([option, name]) => [name, options[option]])),
  );
}

/** For options that are called the same on both sides, but for the spelling. */
export function snake<const Option extends string>(...options: Option[]): { [O in Option]: string } {
  return spelt(options, (option) => option.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`));
}

export function pascal<const Option extends string>(...options: Option[]): { [O in Option]: string } {
  return spelt(options, (option) => option.charAt(0).toUpperCase() + option.slice(1));
}

function spelt<Option extends string>(options: Option[], spell: (option: Option) => string) {
  return Object.fromEntries(options.map((option) => [option, spell(option)])) as { [O in Option]: string };
}

export function compactRecord(record: Wire): Wire {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined));
}

/** The list in an answer: the answer itself, or the first of the keys that holds one. */
export function listItems(answer: unknown, keys: readonly string[] = ["list", "items"]): Wire[] {
  if (Array.isArray(answer)) return answer;
  const key = isRecord(answer) && keys.find((name) => Array.isArray(answer[name]));
  return key ? (answer[key] as Wire[]) : [];
}

/** Non-empty texts under one key of many records, such as the names of instances. */
export function textsOf(records: readonly unknown[], key: string): string[] {
  return records.flatMap((record) => {
    const text = isRecord(record) ? record[key] : undefined;
    return typeof text === "string" && text ? [text] : [];
  });
}

export function countOf(value: unknown): number {
  const count = Number(value ?? 0);
  return Number.isFinite(count) ? count : 0;
}
