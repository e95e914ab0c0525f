import { recordOf, type Wire } from "../core/values.ts";

type Reader<T> = (record: Wire) => T;

/** What a record holds, by field; each reader names its places and what stands for nothing. */
export type Fields = Record<string, Reader<unknown>>;
export type Read<Table extends Fields> = { readonly [Field in keyof Table]: ReturnType<Table[Field]> };

/** The first place that holds anything: "Name", or "Timeline.CreatedAt" for one inside another. */
export function at<T>(fallback: T, ...places: string[]): Reader<T> {
  const paths = places.map((place) => place.split("."));
  return (record) => {
    for (const path of paths) {
      const value = path.reduce<unknown>((inside, key) => recordOf(inside)[key], record);
      if (value !== undefined && value !== null) return value as T;
    }
    return fallback;
  };
}

export const text = (...places: string[]) => at("", ...places);
export const number = (...places: string[]) => at(0, ...places);
export const flag = (...places: string[]) => at(false, ...places);

/** A list of records, each read by a table of its own. */
export function list<Table extends Fields>(table: Table, place: string): Reader<Read<Table>[]> {
  const items = at<Wire[]>([], place);
  return (record) => items(record).map((item) => read(table, item));
}

export function read<Table extends Fields>(table: Table, record: Wire): Read<Table> {
  return Object.fromEntries(Object.entries(table).map(([field, reader]) => [field, reader(record)])) as never;
}

/**
 * One record of the platform as it was when it was read. Its JSON form is what `shown` holds; what else belongs to it
 * can be asked for, but never shows in an answer to an agent.
 */
export function snapshot<Shown extends object, Hidden extends object>(
  shown: Shown,
  hidden: Hidden,
): Readonly<Shown & Hidden> {
  const result = { ...shown };
  for (const [name, value] of Object.entries(hidden)) Object.defineProperty(result, name, { value });
  return Object.freeze(result) as Readonly<Shown & Hidden>;
}
