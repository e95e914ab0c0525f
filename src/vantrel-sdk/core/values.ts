/** A record as the platform sends or takes it. */
export type Wire = Record<string, unknown>;

export function isRecord(value: unknown): value is Wire {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** What stands under a key that may hold no record. */
export function recordOf(value: unknown): Wire {
  return isRecord(value) ? value : {};
}

/** The trimmed text, or nothing where there is none to speak of. */
export function filledText(value: unknown): string | undefined {
  return (typeof value === "string" && value.trim()) || undefined;
}

export function withoutTrailingSlashes(address: string): string {
  return address.replace(/\/+$/, "");
}

export function normalizeBackendBaseUrl(address: string): string {
  return withoutTrailingSlashes(address.trim());
}

export function isHttpAddress(value: unknown): value is string {
  return typeof value === "string" && /^https?:$/.test(URL.parse(value)?.protocol ?? "");
}
