/** What the pages' modules expect of a browser, for tests that need no page. Import it first. */
import dns from "node:dns";

const saved = new Map<string, string>();

Object.assign(globalThis, {
  window: globalThis,
  document: new EventTarget(),
  localStorage: {
    getItem: (key: string) => saved.get(key) ?? null,
    setItem: (key: string, value: string) => void saved.set(key, value),
    removeItem: (key: string) => void saved.delete(key),
  },
});

// Browsers take every name below localhost for this machine; Node asks the system, which may not know them.
const lookup = dns.lookup as (host: string, ...rest: unknown[]) => void;
Object.assign(dns, {
  lookup: (host: string, ...rest: unknown[]) =>
    lookup(host.endsWith(".localhost") ? "127.0.0.1" : host, ...rest),
});
