import type { PreloadShell } from "../port.ts";

/** What the host sends into a page: the answer to a request, or a message on a channel. */
export type HostMessage =
  | { id: number; result?: unknown }
  | { id: number; error: string }
  | { id?: undefined; channel: string; args: unknown[] };

/** What a page sends to the host; a request has an id. */
export interface PageCall {
  id?: number;
  channel: string;
  args: unknown[];
}

/**
 * Makes the page's end of the bridge. Sent into the page as text, so it can use nothing from outside its own body.
 * `receiver` is the global name under which the host reaches the page, and finds those of its `elements` that it is told
 * about.
 */
export function connectToHost(
  tell: (message: string) => void,
  receiver: string,
  elements: Map<number, Element>,
): Pick<PreloadShell, "request" | "send" | "on"> {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners = new Map<string, Set<(...args: never[]) => void>>();
  let lastId = 0;

  function receive(message: HostMessage): void {
    if (message.id === undefined) {
      for (const listener of [...(listeners.get(message.channel) ?? [])])
        listener(...(message.args as never[]));
      return;
    }
    const request = waiting.get(message.id);
    waiting.delete(message.id);
    if ("error" in message) request?.reject(new Error(message.error));
    else request?.resolve(message.result);
  }
  Object.defineProperty(globalThis, receiver, { value: Object.assign(receive, { elements }) });

  return {
    request(channel, ...args) {
      return new Promise((resolve, reject) => {
        const id = ++lastId;
        tell(JSON.stringify({ id, channel, args }));
        waiting.set(id, { resolve, reject });
      });
    },
    send(channel, ...args) {
      tell(JSON.stringify({ channel, args }));
    },
    on(channel, listener) {
      const heard = listeners.get(channel) ?? new Set();
      listeners.set(channel, heard.add(listener));
      return () => heard.delete(listener);
    },
  };
}
