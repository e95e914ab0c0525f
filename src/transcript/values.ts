/** How records from outside are read: agents may send anything, so nothing here takes a shape for granted. */

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export function nonEmptyString(value: unknown): string | undefined {
  return typeof value === "string" && value !== "" ? value : undefined;
}

export function finiteNumberOrUndefined(value: unknown): number | undefined {
  return typeof value === "number" && Number.isFinite(value) ? value : undefined;
}

/** The non-empty texts and finite numbers among the named fields; the others are absent, not undefined. */
export function pickFields<T extends string, N extends string>(
  record: Record<string, unknown>,
  texts: readonly T[],
  numbers: readonly N[],
): { [K in T]?: string } & { [K in N]?: number } {
  const picked = [
    ...numbers.map((name) => [name, finiteNumberOrUndefined(record[name])] as const),
    ...texts.map((name) => [name, nonEmptyString(record[name])] as const),
  ];
  return Object.fromEntries(picked.filter(([, value]) => value !== undefined)) as ReturnType<
    typeof pickFields<T, N>
  >;
}
