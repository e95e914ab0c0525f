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
  readonly #maxLines: number;
  readonly #maxLineChars: number;
  #lines: string[] = [];
  /** The number of the first line that is still held. */
  #start = 0;

  constructor(maxLines: number, maxLineChars = MAX_LINE_CHARS) {
    this.#maxLines = maxLines;
    this.#maxLineChars = maxLineChars;
  }

  /** How many there ever were. */
  get totalLines(): number {
    return this.#start + this.#lines.length;
  }

  get didEvict(): boolean {
    return this.#start > 0;
  }

  push(lines: readonly string[]): void {
    const kept = lines.slice(-this.#maxLines).map((line) => endOf(line, this.#maxLineChars));
    const all = this.#lines.concat(kept);
    const total = this.totalLines + lines.length;
    this.#lines = all.length > this.#maxLines ? all.slice(-this.#maxLines) : all;
    this.#start = total - this.#lines.length;
  }

  /** As many whole lines from the end as fit, or the end of the last one. */
  tail(budget: number): string {
    if (budget <= 0) return "";
    let left = budget;
    let first = this.#lines.length;
    while (first > 0) {
      const length = (this.#lines[first - 1] ?? "").length + (first < this.#lines.length ? 1 : 0);
      if (length > left) break;
      left -= length;
      first -= 1;
    }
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

/** The last part counts; a sign shows that there was more. */
export function endOf(text: string, maxChars: number): string {
  return text.length > maxChars ? `…${text.slice(-maxChars)}` : text;
}
