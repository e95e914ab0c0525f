/** The messages of an agent, one JSON text a line. Whatever else it prints is skipped, however long. */
import type { Readable, Writable } from "node:stream";
import { ReadableStream } from "node:stream/web";
import type { AnyMessage, Stream } from "@agentclientprotocol/sdk";

export interface MessageStream extends Stream {
  /** While held, nothing is read, so that a flood waits in the agent's own pipe. */
  hold(held: boolean): void;
}

export interface MessageWatcher {
  onSent(message: AnyMessage): void;
  /** Answers whether the message has been dealt with; the others go on into the stream. */
  onReceived(message: AnyMessage): boolean;
  /** A line that is no message. */
  onSkipped(bytes: number): void;
}

/** Longer than any sensible message, and short enough to be held in memory. */
const LONGEST_LINE_BYTES = 64 * 1024 * 1024;
const NEW_LINE = 10;

export function messageStream(input: Writable, output: Readable, watcher: MessageWatcher): MessageStream {
  let release = () => {};
  let released = Promise.resolve();

  async function* messages(): AsyncGenerator<AnyMessage> {
    for await (const line of lines(output, watcher.onSkipped)) {
      const message = parse(line);
      if (!message) watcher.onSkipped(line.length);
      else if (!watcher.onReceived(message)) yield message;
      await released;
    }
  }

  return {
    readable: ReadableStream.from(messages()) as Stream["readable"],
    writable: new WritableStream<AnyMessage>({
      write(message) {
        watcher.onSent(message);
        return new Promise((resolve, reject) => {
          input.write(`${JSON.stringify(message)}\n`, (error) => (error ? reject(error) : resolve()));
        });
      },
    }),
    hold(held) {
      release();
      if (!held) return;
      released = new Promise((resolve) => {
        release = resolve;
      });
    },
  };
}

async function* lines(output: Readable, onSkipped: (bytes: number) => void): AsyncGenerator<Buffer> {
  let parts: Buffer[] = [];
  let length = 0;
  const add = (part: Buffer) => {
    length += part.length;
    if (length > LONGEST_LINE_BYTES) parts = [];
    else parts.push(part);
  };
  for await (const chunk of output as AsyncIterable<Buffer>) {
    let start = 0;
    for (let end = chunk.indexOf(NEW_LINE); end >= 0; end = chunk.indexOf(NEW_LINE, start)) {
      add(chunk.subarray(start, end));
      if (length > LONGEST_LINE_BYTES) onSkipped(length);
      else yield Buffer.concat(parts);
      parts = [];
      length = 0;
      start = end + 1;
    }
    add(chunk.subarray(start));
  }
}

function parse(line: Buffer): AnyMessage | undefined {
  try {
    const value = JSON.parse(line.toString());
    return value?.jsonrpc === "2.0" ? value : undefined;
  } catch {
    return undefined;
  }
}
