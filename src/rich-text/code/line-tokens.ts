import { useEffect, useMemo } from "react";
import type { CodeColorScheme, CodeLineTokens, FromColourer, ToColourer } from "./colour-messages.ts";
import { loadGrammar } from "./grammars.ts";
import { useCodeColorScheme } from "./highlight-settings.tsx";
import { createLruCache } from "./lru-cache.ts";

/** The colours of a text's lines, as far as they are known. */
export interface LineTokens {
  /** Where the text has changed, these may still be those of the old line. */
  line(index: number): CodeLineTokens | undefined;
  /** Somebody looks at the lines before this one. */
  want(end: number): void;
  subscribe(listener: () => void): () => void;
}

/** For text without a language. */
export const NO_TOKENS: LineTokens = { line: () => undefined, want() {}, subscribe: () => () => {} };

export function useLineTokens(
  language: string,
  lines: readonly string[],
  { textGrowing = false, colorScheme }: { textGrowing?: boolean; colorScheme?: CodeColorScheme } = {},
): LineTokens {
  const scheme = useCodeColorScheme(colorScheme);
  // biome-ignore lint/correctness/useExhaustiveDependencies: text that grows keeps the colours that it has
  const text = useMemo(() => new ColouredText(language.toLowerCase(), scheme, lines), [language, scheme]);
  useEffect(() => text.show(lines, textGrowing), [text, lines, textGrowing]);
  useEffect(() => () => text.end(), [text]);
  return text;
}

/** The colours of longer code would fill the memory. */
const MOST_REMEMBERED_LINES = 2000;
const LINES_AHEAD = 500;
const remembered = createLruCache<CodeLineTokens[]>(512);

class ColouredText implements LineTokens {
  static readonly #all = new Map<number, ColouredText>();
  static #count = 0;

  readonly #id = ++ColouredText.#count;
  readonly #language: string;
  readonly #scheme: CodeColorScheme;
  readonly #listeners = new Set<() => void>();
  #lines: readonly string[] = [];
  #tokens: CodeLineTokens[] = [];
  /** How many lines, from the first on, have the colours of what they say now. */
  #coloured = 0;
  #wanted = 0;
  /** How many lines the thread has. */
  #sent = 0;
  /** Answers to an older one come too late. */
  #version = 0;
  #key: string | undefined;

  constructor(language: string, scheme: CodeColorScheme, lines: readonly string[]) {
    this.#language = language;
    this.#scheme = scheme;
    this.#tokens = remembered.get(this.#keyOf(lines) ?? "") ?? [];
  }

  line(index: number): CodeLineTokens | undefined {
    return this.#tokens[index];
  }

  want(end: number): void {
    if (end <= this.#wanted) return;
    this.#wanted = end;
    if (this.#version === 0) return;
    if (end > this.#sent && this.#sent < this.#lines.length) this.#send(this.#sent);
    else tell({ say: "want", text: this.#id, wanted: end });
  }

  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  show(lines: readonly string[], isGrowing: boolean): void {
    const key = isGrowing ? undefined : this.#keyOf(lines);
    const known = key !== undefined && remembered.get(key);
    this.#key = key;
    if (known) {
      Object.assign(this.#tokens, known);
      this.#tell();
      return;
    }
    let start = 0;
    while (start < this.#coloured && lines[start] === this.#lines[start]) start++;
    const isSame = start === lines.length && start === this.#lines.length;
    this.#lines = lines;
    if (isSame) {
      this.#remember();
      return;
    }
    this.#coloured = start;
    this.#version++;
    ColouredText.#all.set(this.#id, this);
    this.#send(start);
  }

  /** Nobody may ever look at the end of a long text. */
  #send(start: number): void {
    this.#sent = Math.min(this.#lines.length, this.#wanted + LINES_AHEAD);
    tell({
      say: "lines",
      text: this.#id,
      version: this.#version,
      language: this.#language,
      scheme: this.#scheme,
      start,
      lines: this.#lines.slice(start, this.#sent),
      wanted: this.#wanted,
    });
  }

  end(): void {
    if (this.#version > 0) tell({ say: "end", text: this.#id });
    ColouredText.#all.delete(this.#id);
    // Whoever shows it again begins anew.
    this.#lines = [];
    this.#coloured = 0;
    this.#sent = 0;
  }

  static hear({ text, version, start, tokens }: FromColourer): void {
    const coloured = ColouredText.#all.get(text);
    if (coloured && coloured.#version === version) coloured.#take(start, tokens);
  }

  #take(start: number, tokens: CodeLineTokens[]): void {
    for (const [index, line] of tokens.entries()) this.#tokens[start + index] = line;
    this.#coloured = start + tokens.length;
    this.#remember();
    this.#tell();
  }

  #tell(): void {
    for (const listener of this.#listeners) listener();
  }

  #remember(): void {
    if (this.#key === undefined || this.#coloured < this.#lines.length) return;
    remembered.set(this.#key, this.#tokens.slice(0, this.#coloured));
  }

  #keyOf(lines: readonly string[]): string | undefined {
    if (lines.length > MOST_REMEMBERED_LINES) return undefined;
    return `${this.#scheme}:${this.#language}:${lines.join("\n")}`;
  }
}

let colourer: Promise<Worker> | undefined;
const languages = new Map<string, Promise<boolean>>();

/** Starts the thread with the first code that needs it. */
async function start(): Promise<Worker> {
  const { default: ColourWorker } = await import("./colour-worker.ts?worker&inline");
  const worker = new ColourWorker();
  worker.addEventListener("message", ({ data }: MessageEvent<FromColourer>) => ColouredText.hear(data));
  worker.addEventListener("error", ({ message }) => console.error("Code can't be coloured.", message));
  return worker;
}

let lastTold = Promise.resolve();

/** One after the other: a text must be there before somebody wants its lines. */
function tell(message: ToColourer): void {
  lastTold = lastTold
    .then(async () => {
      if (message.say === "lines" && !(await knows(message.language))) return;
      (await colourer)?.postMessage(message);
    })
    .catch((error) => console.error("Code can't be coloured.", error));
}

/** Code in no language that we know stays as it is. */
function knows(language: string): Promise<boolean> {
  const teaching = languages.get(language) ?? teach(language);
  languages.set(language, teaching);
  return teaching;
}

async function teach(language: string): Promise<boolean> {
  const grammar = await loadGrammar(language);
  if (!grammar) return false;
  colourer ??= start();
  (await colourer).postMessage({ say: "grammar", language, grammar } satisfies ToColourer);
  return true;
}
