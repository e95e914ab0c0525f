import { EventDispatcher, LoggerLevel, WSClient } from "@larksuiteoapi/node-sdk";
import type { Log } from "../../process/log.ts";
import type { FeishuAccess } from "./api.ts";

const OPEN_LIMIT_MS = 20_000;
/** How long the platform may take to answer a sign of life. A machine that has slept doesn't know that it is cut off. */
const SILENCE_LIMIT_S = 10;

export interface LongConnection {
  /** Settles when the platform can no longer be heard. */
  lost: Promise<void>;
  close(): void;
}

/** What the platform tells, by the names of its events. What a handler answers goes back to whoever has caused it. */
export type EventHandlers = Record<string, (event: never) => unknown>;

/** Opens the connection through which the platform tells what happens in chats. */
export async function openLongConnection(
  { address, appId, appSecret }: FeishuAccess,
  handlers: EventHandlers,
  log: Log,
): Promise<LongConnection> {
  const { promise: opened, resolve: open, reject: fail } = Promise.withResolvers<void>();
  const { promise: lost, resolve: lose } = Promise.withResolvers<void>();
  const logging = { logger: wordsOnly(log), loggerLevel: LoggerLevel.warn };
  const close = () => {
    lose();
    client.close({ force: true });
  };
  const client = new WSClient({
    appId,
    appSecret,
    domain: address,
    ...logging,
    handshakeTimeoutMs: OPEN_LIMIT_MS,
    wsConfig: { pingTimeout: SILENCE_LIMIT_S },
    onReady: open,
    onError(error) {
      fail(error);
      close();
    },
    // By itself it would wait for minutes, and not look whether the secret still holds.
    onReconnecting: close,
  });
  const limit = setTimeout(() => fail(new Error("It does not answer.")), OPEN_LIMIT_MS);
  void client.start({ eventDispatcher: new EventDispatcher(logging).register(handlers) });
  try {
    await opened;
  } catch (error) {
    close();
    throw error;
  } finally {
    clearTimeout(limit);
  }
  return { lost, close };
}

/** The library also logs whole requests. */
function wordsOnly(log: Log) {
  const write = (...parts: unknown[]) => {
    const words = parts.flat().flatMap((part) => {
      if (part instanceof Error) return part.message;
      return typeof part === "string" ? part : [];
    });
    log.warn({ words: words.join(" ") }, "channel.library");
  };
  return { error: write, warn: write, info: write, debug: write, trace: write };
}
