import { randomBytes } from "node:crypto";
import type { ConversationFrame } from "#service-api/events.ts";

export interface NumberedFrame {
  number: number;
  /** As it travels, without its id. */
  text: string;
}

const FRAMES_KEPT = 2000;
const LENGTH_KEPT = 4 * 1024 * 1024;

/** New at every start, so that a number of an earlier run is never mistaken for one of this run. */
const runToken = randomBytes(6).toString("hex");
/** Nobody can go on behind a frame with this number. */
export const UNUSABLE_ID = 0;
/** Counts the frames of all conversations: one that is forgotten and opened again doesn't begin anew. */
let lastNumber = UNUSABLE_ID + 1;

export function frameText(frame: ConversationFrame): string {
  return `data: ${JSON.stringify(frame)}\n\n`;
}

export function idLine(number: number): string {
  return `id: ${runToken}.${number}\n`;
}

/** The latest frames of a conversation, for readers that have lost their connection for a moment. */
export class FrameLog {
  #frames: NumberedFrame[] = [];
  #length = 0;
  /** The latest number that is not in the list. Whoever has seen it misses nothing but the list. */
  #before = lastNumber;

  get latest(): number {
    return this.#frames.at(-1)?.number ?? this.#before;
  }

  add(text: string): NumberedFrame {
    lastNumber += 1;
    const frame = { number: lastNumber, text };
    this.#frames.push(frame);
    this.#length += text.length;
    while (this.#frames.length > FRAMES_KEPT || this.#length > LENGTH_KEPT) {
      const oldest = this.#frames.shift();
      if (!oldest) break;
      this.#before = oldest.number;
      this.#length -= oldest.text.length;
    }
    return frame;
  }

  /** What came after the frame with this id; undefined when nobody can say any more. */
  since(id: string): NumberedFrame[] | undefined {
    const [, token, digits] = /^(\w+)\.(\d+)$/.exec(id) ?? [];
    const number = Number(digits);
    if (token !== runToken || number < this.#before || number > lastNumber) return undefined;
    return this.#frames.filter((frame) => frame.number > number);
  }

  clear(): void {
    this.#before = this.latest;
    this.#frames = [];
    this.#length = 0;
  }
}
