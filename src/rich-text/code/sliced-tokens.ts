import { useMemo } from "react";
import type { GrammarState } from "shiki/core";
import {
  type CodeLineTokens,
  type Grammar,
  readGrammar,
  readGrowingTokens,
  rememberedTokens,
  rememberTokens,
  tokenize,
} from "./code-tokens.ts";
import { useCodeColorScheme } from "./highlight-settings.tsx";
import type { CodeColorScheme } from "./highlighter.ts";

/** The colours of a text's lines, as far as they are known. */
export interface LineTokens {
  /** How many lines have theirs. */
  readonly count: number;
  line(index: number): CodeLineTokens | undefined;
  /** Somebody looks at the lines before this one. */
  want(end: number): void;
  subscribe(listener: () => void): () => void;
}

/** While their language loads, the calling component waits (suspends). */
export function useLineTokens(
  language: string,
  lines: readonly string[],
  { textGrowing = false, colorScheme }: { textGrowing?: boolean; colorScheme?: CodeColorScheme },
): LineTokens {
  const scheme = useCodeColorScheme(colorScheme);
  const grammar = readGrammar(language);
  return useMemo(() => {
    if (grammar && !textGrowing && lines.length > MOST_REMEMBERED_LINES) {
      return sliceTokens(grammar, lines, scheme);
    }
    const code = lines.join("\n");
    if (textGrowing) return knownTokens(readGrowingTokens(grammar, code, scheme));
    const remembered = rememberedTokens(grammar, code, scheme);
    return remembered || !grammar ? knownTokens(remembered ?? []) : sliceTokens(grammar, lines, scheme);
  }, [grammar, lines, scheme, textGrowing]);
}

function knownTokens(lines: CodeLineTokens[]): LineTokens {
  return {
    count: lines.length,
    line: (index) => lines[index],
    want() {},
    subscribe: () => () => {},
  };
}

/** For lines whose language still loads. */
export const NO_TOKENS = knownTokens([]);

/** Between two slices the page draws and answers. */
const SLICE_MS = 8;

/** The colours of longer code would fill the memory. */
const MOST_REMEMBERED_LINES = 2000;

/**
 * Colours code from its first line on, a slice at a time, and no further than somebody looks. Even a short text can
 * take long: a language's rules are made ready when they first meet a line.
 */
function sliceTokens(grammar: Grammar, lines: readonly string[], scheme: CodeColorScheme): LineTokens {
  const tokens: CodeLineTokens[] = [];
  const listeners = new Set<() => void>();
  let wanted = 0;
  let state: GrammarState | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function colour(line: string): CodeLineTokens {
    const coloured = tokenize(grammar, line, scheme, state);
    state = grammar.core.getLastGrammarState(coloured) ?? state;
    return coloured[0] ?? [];
  }

  function work(): void {
    timer = undefined;
    const end = performance.now() + SLICE_MS;
    while (tokens.length < wanted && performance.now() < end) tokens.push(colour(lines[tokens.length] ?? ""));
    if (tokens.length === lines.length && lines.length <= MOST_REMEMBERED_LINES) {
      rememberTokens(grammar, lines.join("\n"), scheme, tokens);
    }
    for (const listener of listeners) listener();
    goOn();
  }

  function goOn(): void {
    if (!timer && tokens.length < wanted && listeners.size > 0) timer = setTimeout(work);
  }

  return {
    get count() {
      return tokens.length;
    },
    line: (index) => tokens[index],
    want(end) {
      wanted = Math.max(wanted, Math.min(end, lines.length));
      goOn();
    },
    subscribe(listener) {
      listeners.add(listener);
      goOn();
      return () => listeners.delete(listener);
    },
  };
}
