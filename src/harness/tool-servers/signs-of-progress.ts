import { progressToken, type RpcMessage } from "./messages.ts";

/** Shorter than the minute after which agents give a silent call up. */
export const PROGRESS_EVERY_MS = 10_000;

const encoder = new TextEncoder();

/** One message on an event stream. */
export function messageEvent(message: object): Uint8Array<ArrayBuffer> {
  return encoder.encode(`event: message\ndata: ${JSON.stringify(message)}\n\n`);
}

/**
 * The answers to these messages. Agents give a call up that says nothing for a minute, while a user may need several to
 * answer. Signs of progress, where they have asked for them, keep them waiting. `onEnd` hears when the answers are over or
 * nobody reads them any more.
 */
export function withSignsOfProgress(
  answers: ReadableStream<Uint8Array>,
  messages: readonly RpcMessage[],
  onEnd?: () => void,
): ReadableStream<Uint8Array> {
  const tokens = messages.map(progressToken).filter((token) => token !== undefined);
  let timer: NodeJS.Timeout;
  let progress = 0;
  const stop = () => {
    clearInterval(timer);
    onEnd?.();
  };
  const transformer: Transformer<Uint8Array, Uint8Array> & { cancel(): void } = {
    start(controller) {
      timer = setInterval(() => {
        progress += 1;
        for (const progressToken of tokens) {
          const params = { progressToken, progress };
          controller.enqueue(messageEvent({ jsonrpc: "2.0", method: "notifications/progress", params }));
        }
      }, PROGRESS_EVERY_MS);
    },
    flush: stop,
    cancel: stop,
  };
  return answers.pipeThrough(new TransformStream(transformer));
}
