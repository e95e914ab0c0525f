export interface StreamAddress {
  baseUrl: string;
  /** To be called when the stream has ended: the next one takes its place. */
  release(): void;
}

const LOOPBACK_HOSTS: readonly string[] = ["127.0.0.1", "localhost", "[::1]"];

const taken = new Set<number>();

/**
 * A browser opens only six connections to one host, and every stream keeps one for as long as it lasts: with a few turns
 * running, all other calls would wait for them for ever, the one that stops a turn too. But a browser takes every name
 * below localhost for this machine and counts each apart, so each stream gets a host name of its own.
 */
export function leaseStreamAddress(baseUrl: string): StreamAddress {
  const url = URL.parse(baseUrl);
  if (url?.protocol !== "http:" || !LOOPBACK_HOSTS.includes(url.hostname)) {
    return { baseUrl, release() {} };
  }
  let number = 1;
  while (taken.has(number)) number++;
  taken.add(number);
  let isHeld = true;
  return {
    baseUrl: `http://s${number}.localhost:${url.port || 80}`,
    release() {
      if (isHeld) taken.delete(number);
      isHeld = false;
    },
  };
}
