import type { ConversationFrame } from "#service-api/events.ts";
import type { EventStream } from "../http/event-stream.ts";
import { FrameLog, frameText, idLine, UNUSABLE_ID } from "./frame-log.ts";

/** What a reader may leave lying. Beyond it the connection is cut; the reader comes back and gets what it missed. */
const WAITING_LIMIT = 8 * 1024 * 1024;

/** All windows that follow a conversation, whoever starts its turns. */
export class ConversationChannel {
  readonly #log = new FrameLog();
  readonly #readers = new Set<EventStream>();
  readonly #onFrame: (frame: ConversationFrame) => void;

  constructor(onFrame: (frame: ConversationFrame) => void) {
    this.#onFrame = onFrame;
  }

  get hasReaders(): boolean {
    return this.#readers.size > 0;
  }

  /** Answers the frame as it travels. */
  send(frame: ConversationFrame): string {
    const { number, text } = this.#log.add(frameText(frame));
    for (const reader of this.#readers) {
      reader.send(idLine(number) + text);
      if (reader.waiting > WAITING_LIMIT) reader.cut();
    }
    this.#onFrame(frame);
    return text;
  }

  /**
   * Goes on behind the last frame that the reader has seen. Where nobody can say what it has missed, it gets what makes
   * it fetch everything anew.
   */
  follow(stream: EventStream, lastId: string | undefined, restart: () => ConversationFrame[]): void {
    const missed = lastId ? this.#log.since(lastId) : undefined;
    if (missed) {
      for (const { number, text } of missed) stream.send(idLine(number) + text);
    } else {
      const frames = restart();
      for (const [index, frame] of frames.entries()) {
        // Only the last one counts as seen: a reader that is cut off before it must start anew.
        const isLast = index === frames.length - 1;
        stream.send(idLine(isLast ? this.#log.latest : UNUSABLE_ID) + frameText(frame));
      }
    }
    this.#readers.add(stream);
    stream.onClosed(() => this.#readers.delete(stream));
  }

  /** Gives back the memory that only readers with a short interruption need. */
  forgetFrames(): void {
    this.#log.clear();
  }

  cut(): void {
    for (const reader of this.#readers) reader.cut();
  }
}
