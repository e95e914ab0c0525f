import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";
import type { Unsubscribe } from "../port.ts";
import { Signal } from "../signal.ts";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** Ends every message on the pipe. */
const END = 0;

/**
 * The browser's control protocol over two pipes that only this process and the browser hold. Nobody else on the machine
 * can reach it, which a port could not promise.
 */
export class BrowserPipe {
  /** Speaks to the browser itself; the sessions of its pages and workers come from `session`. */
  readonly browser: Session;
  #toBrowser: Writable;
  #sessions = new Map<string | undefined, Session>();
  #waiting = new Map<number, Waiting>();
  #lastId = 0;
  #isClosed = false;

  /** `onClosed` hears first when the browser's end of the pipe is gone. */
  constructor(toBrowser: Writable, fromBrowser: Readable, onClosed: () => void) {
    this.#toBrowser = toBrowser;
    this.browser = this.session(undefined);
    // A write to a browser that has just died, of which the other pipe tells.
    toBrowser.on("error", () => undefined);
    splitMessages(fromBrowser, (text) => this.#receive(JSON.parse(text)));
    fromBrowser.once("close", () => {
      this.#isClosed = true;
      onClosed();
      this.#failWaiting(() => true);
      for (const session of this.#sessions.values()) session.end("browser gone");
    });
  }

  session(id: string | undefined): Session {
    let session = this.#sessions.get(id);
    if (!session) {
      session = new Session((method, params) => this.#send(id, method, params));
      this.#sessions.set(id, session);
    }
    return session;
  }

  #send(sessionId: string | undefined, method: string, params: unknown): Promise<unknown> {
    const gone = sessionId !== undefined && !this.#sessions.has(sessionId);
    if (this.#isClosed || gone) return Promise.reject(new PageGoneError(method));
    const id = ++this.#lastId;
    this.#toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return new Promise((resolve, reject) => this.#waiting.set(id, { sessionId, method, resolve, reject }));
  }

  #receive(message: Message): void {
    if (message.id === undefined) {
      this.#sessions.get(message.sessionId)?.receive(message.method, message.params);
      if (message.method === "Target.detachedFromTarget")
        this.#endSession(message.params.sessionId as string);
      return;
    }
    const waiting = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (message.error) waiting?.reject(new Error(`${waiting.method}: ${message.error.message}`));
    else waiting?.resolve(message.result);
  }

  #endSession(id: string): void {
    this.#sessions.get(id)?.end("closed");
    this.#sessions.delete(id);
    this.#failWaiting((waiting) => waiting.sessionId === id);
  }

  #failWaiting(concerns: (waiting: Waiting) => boolean): void {
    for (const [id, waiting] of this.#waiting) {
      if (!concerns(waiting)) continue;
      this.#waiting.delete(id);
      waiting.reject(new PageGoneError(waiting.method));
    }
  }
}

/** The page, or the whole browser, ended before it could answer. */
export class PageGoneError extends Error {
  constructor(method: string) {
    super(`${method}: the page is gone`);
  }
}

/** One target of the browser: a page, an embedded frame or a worker. */
export class Session {
  readonly send: <Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]["paramsType"]
  ) => Promise<Commands[Method]["returnType"]>;

  /** Settles when the target is gone. */
  readonly ended: Promise<SessionEnd>;
  readonly end: (how: SessionEnd) => void;

  #signals = new Map<string, Signal<[never]>>();

  constructor(send: (method: string, params: unknown) => Promise<unknown>) {
    this.send = (method, ...params) => send(method, params[0]) as Promise<never>;
    const { promise, resolve } = Promise.withResolvers<SessionEnd>();
    this.ended = promise;
    this.end = resolve;
  }

  on<Event extends keyof Events>(event: Event, listener: (params: Events[Event][0]) => void): Unsubscribe {
    const signal = this.#signals.get(event) ?? new Signal();
    this.#signals.set(event, signal);
    return signal.listen(listener);
  }

  receive(event: string, params: unknown): void {
    this.#signals.get(event)?.emit(params as never);
  }
}

export type SessionEnd = "closed" | "browser gone";

interface Waiting {
  sessionId: string | undefined;
  method: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

type Message = { sessionId?: string } & (
  | { id: number; result?: unknown; error?: { message: string } }
  | { id?: undefined; method: string; params: Record<string, unknown> }
);

function splitMessages(stream: Readable, onMessage: (text: string) => void): void {
  let parts: Buffer[] = [];
  stream.on("data", (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(END); end !== -1; end = chunk.indexOf(END, start)) {
      parts.push(chunk.subarray(start, end));
      onMessage(Buffer.concat(parts).toString());
      parts = [];
      start = end + 1;
    }
    if (start < chunk.length) parts.push(chunk.subarray(start));
  });
}
