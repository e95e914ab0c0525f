/*
 * Routes a page's call by its channel: one with an id goes to a single handler and gets a reply,
 * one without goes to all listeners.
 */
import type { HostMessage, PageCall } from "../in-page/connect.ts";
import type { ShellWindow } from "../port.ts";

export type RequestHandler = (window: ShellWindow, ...args: never[]) => unknown;
export type MessageListener = (window: ShellWindow, ...args: never[]) => void;

/** What the program does for its pages, by channel. */
export class Channels {
  #handlers = new Map<string, RequestHandler>();
  #listeners = new Map<string, Set<MessageListener>>();

  /**
   * A second handler for the same channel replaces the first.
   */
  handle(channel: string, handler: RequestHandler): void {
    this.#handlers.set(channel, handler);
  }

  /**
   * Listeners add up, but the same function registered twice on a channel runs once, as they are
   * kept in a set.
   */
  on(channel: string, listener: MessageListener): void {
    this.#listeners.set(channel, (this.#listeners.get(channel) ?? new Set()).add(listener));
  }

  /** Answers a request; a message has no answer. */
  async receive(window: ShellWindow, { id, channel, args }: PageCall): Promise<HostMessage | undefined> {
    if (id === undefined) {
      for (const listener of this.#listeners.get(channel) ?? []) listener(window, ...(args as never[]));
      return undefined;
    }
    try {
      const handler = this.#handlers.get(channel);
      if (!handler) throw new Error(`Nothing answers on the channel "${channel}"`);
      // Awaited inside the `try`, so that a handler's rejected promise also becomes an error
      // reply.
      return { id, result: await handler(window, ...(args as never[])) };
    } catch (error) {
      return { id, error: error instanceof Error ? error.message : String(error) };
    }
  }
}
