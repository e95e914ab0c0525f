/** A command may print for ever: what is kept of it has an end. */

export const MAX_LINE_CHARS = 8192;

/** Makes lines of what arrives in pieces. */
export class LineSplitter {
  readonly #maxLineChars: number;
  readonly #decoder = new TextDecoder();
  #unfinished = "";

  constructor(maxLineChars = MAX_LINE_CHARS) {
    this.#maxLineChars = maxLineChars;
  }

  push(chunk: Uint8Array | string): string[] {
    const text = typeof chunk === "string" ? chunk : this.#decoder.decode(chunk, { stream: true });
    const lines = (this.#unfinished + text).split("\n");
    this.#unfinished = (lines.pop() ?? "").slice(-this.#maxLineChars);
    return lines.map(withoutCarriageReturn);
  }

  end(): string[] {
    const lines = this.push(this.#decoder.decode());
    const rest = withoutCarriageReturn(this.#unfinished);
    this.#unfinished = "";
    return rest ? [...lines, rest] : lines;
  }
}

function withoutCarriageReturn(line: string): string {
  return line.endsWith("\r") ? line.slice(0, -1) : line;
}

/** The last lines of a text that goes on, each with a number of its own. */
export class LineWindow {
  readonly maxLines: number;
  readonly #maxLineChars: number;
  readonly #maxChars: number;
  #lines: string[] = [];
  /** The number of the first line that is still held. */
  #start = 0;
  /** How many of those held have lost their text. */
  #forgotten = 0;

  /** With `maxChars`, older lines than so many characters are still held, but empty. */
  constructor(maxLines: number, maxLineChars = MAX_LINE_CHARS, maxChars = Number.POSITIVE_INFINITY) {
    this.maxLines = maxLines;
    this.#maxLineChars = maxLineChars;
    this.#maxChars = maxChars;
  }

  /** How many there ever were. */
  get totalLines(): number {
    return this.#start + this.#lines.length;
  }

  get didEvict(): boolean {
    return this.#start > 0;
  }

  push(lines: readonly string[]): void {
    const kept = lines.slice(-this.maxLines).map((line) => endOf(line, this.#maxLineChars));
    const all = this.#lines.concat(kept);
    const total = this.totalLines + lines.length;
    this.#lines = all.length > this.maxLines ? all.slice(-this.maxLines) : all;
    const evicted = total - this.#lines.length - this.#start;
    this.#start += evicted;
    this.#forgotten = Math.max(this.#forgotten - evicted, 0);
    this.#forgotten = this.#firstWithin(this.#maxChars);
    this.#lines.fill("", 0, this.#forgotten);
  }

  /** From where on all lines fit, each with the break before it. */
  #firstWithin(budget: number): number {
    let left = budget + 1;
    let first = this.#lines.length;
    while (first > this.#forgotten) {
      left -= (this.#lines[first - 1] ?? "").length + 1;
      if (left < 0) break;
      first -= 1;
    }
    return first;
  }

  /** Counts lines that nobody will read, since more than the window holds come after them. */
  skip(count: number): void {
    this.#start = this.totalLines + count;
    this.#lines = [];
    this.#forgotten = 0;
  }

  /** As many whole lines from the end as fit, or the end of the last one. */
  tail(budget: number): string {
    if (budget <= 0) return "";
    const first = this.#firstWithin(budget);
    if (first === this.#lines.length) return (this.#lines.at(-1) ?? "").slice(-budget);
    return this.#lines.slice(first).join("\n");
  }

  text(): string {
    return this.#lines.join("\n");
  }

  /** What has come since the line with this number, and how much of that is lost. */
  since(line: number): { lines: string[]; dropped: number; cursor: number } {
    return {
      lines: this.#lines.slice(Math.max(line - this.#start, 0)),
      dropped: Math.max(this.#start - line, 0),
      cursor: this.totalLines,
    };
  }
}

const LINE_BREAK = 10;

/**
 * Feeds a window from a stream. A program that prints without end sends tens of thousands of lines at a time, and making
 * all of them would keep the service from everything else.
 */
export function pushChunk(chunk: Buffer, splitter: LineSplitter, window: LineWindow): void {
  const endOfFirst = chunk.indexOf(LINE_BREAK) + 1;
  const startOfLast = startOfLastLines(chunk, window.maxLines);
  if (startOfLast <= endOfFirst) {
    window.push(splitter.push(chunk));
    return;
  }
  // What was unfinished ends with the first line.
  window.push(splitter.push(chunk.subarray(0, endOfFirst)));
  window.skip(countLines(chunk, endOfFirst, startOfLast));
  window.push(splitter.push(chunk.subarray(startOfLast)));
}

function startOfLastLines(chunk: Buffer, count: number): number {
  let start = chunk.lastIndexOf(LINE_BREAK);
  for (let line = 0; line < count && start > 0; line++) start = chunk.lastIndexOf(LINE_BREAK, start - 1);
  return start + 1;
}

function countLines(chunk: Buffer, start: number, end: number): number {
  let count = 0;
  for (let index = start; index < end; index++) if (chunk[index] === LINE_BREAK) count += 1;
  return count;
}

/** The last part counts; a sign shows that there was more. */
export function endOf(text: string, maxChars: number): string {
  return text.length > maxChars ? `…${text.slice(-maxChars)}` : text;
}
