/**
 * Addresses of services whose sign-in to the platform was refused while this page is open, whatever their status says.
 * Only a new try, a sign-in or a sign-out clears a mark.
 */
const refused = new Set<string>();
const listeners = new Set<() => void>();

const keyOf = (baseUrl: string) => baseUrl.replace(/\/+$/, "");

export function markUnauthorized(baseUrl: string): void {
  if (refused.has(keyOf(baseUrl))) return;
  refused.add(keyOf(baseUrl));
  tell();
}

export function clearUnauthorized(baseUrl: string): void {
  if (refused.delete(keyOf(baseUrl))) tell();
}

export function isUnauthorized(baseUrl: string): boolean {
  return refused.has(keyOf(baseUrl));
}

/** With `isUnauthorized` an external store. */
export function subscribeUnauthorized(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function tell(): void {
  for (const listener of listeners) listener();
}
