/**
 * Coloured code for the views. Text that an agent still writes grows with every update, so its finished lines are
 * coloured once: a checkpoint remembers them with the grammar's state behind them, and only what follows is read again.
 */
import { use } from "react";
import type { GrammarState, HighlighterCore, ThemedToken } from "shiki/core";
import {
  CODE_THEMES,
  type CodeColorScheme,
  hasGrammar,
  loadGrammar,
  loadHighlighter,
} from "./highlighter.ts";
import { createLruCache } from "./lru-cache.ts";

export interface CodeToken {
  content: string;
  /** Absent for plain text. */
  color?: string;
}
export type CodeLineTokens = CodeToken[];

/** A line beyond this is data, not code; reading it would hold up the page. */
const LONGEST_COLOURED_LINE = 2000;

const tokenCache = createLruCache<CodeLineTokens[]>(512);
const growingTokenCache = createLruCache<CodeLineTokens[]>(64);

/** The coloured lines of a text that is still being written. */
export function readGrowingTokens(
  grammar: Grammar | undefined,
  code: string,
  scheme: CodeColorScheme,
): CodeLineTokens[] {
  if (!grammar) return plainLines(code);
  const key = cacheKey(grammar, code, scheme);
  const known = tokenCache.get(key) ?? growingTokenCache.get(key);
  if (known) return known;
  const lines = growingLines(grammar, code, scheme);
  growingTokenCache.set(key, lines);
  return lines;
}

/** Answers nothing for code that has never been coloured to its end. */
export function rememberedTokens(
  grammar: Grammar | undefined,
  code: string,
  scheme: CodeColorScheme,
): CodeLineTokens[] | undefined {
  if (!grammar) return plainLines(code);
  const key = cacheKey(grammar, code, scheme);
  return tokenCache.get(key) ?? growingTokenCache.get(key);
}

export function rememberTokens(
  grammar: Grammar,
  code: string,
  scheme: CodeColorScheme,
  lines: CodeLineTokens[],
): void {
  tokenCache.set(cacheKey(grammar, code, scheme), lines);
}

function cacheKey({ language }: Grammar, code: string, scheme: CodeColorScheme): string {
  return `${scheme}:${language}:${code}`;
}

/** While a language loads, the calling component waits (suspends). */
export function readGrammar(language: string): Grammar | undefined {
  return use(prepare(language));
}

/** A highlighter that has loaded the language. */
export interface Grammar {
  core: HighlighterCore;
  language: string;
}

const preparations = new Map<string, Promise<Grammar | undefined>>();

/** Answers nothing for text without a language that we know. */
function prepare(name: string): Promise<Grammar | undefined> {
  const language = name.toLowerCase();
  let preparation = preparations.get(language);
  if (!preparation) {
    preparation = load(language);
    preparations.set(language, preparation);
  }
  return preparation;
}

function load(language: string): Promise<Grammar | undefined> {
  if (!hasGrammar(language)) return knownToReact(Promise.resolve(undefined), undefined);
  const loading: Promise<Grammar | undefined> = loadHighlighter()
    .then(async (core) => {
      await loadGrammar(core, language);
      return { core, language };
    })
    .catch((error) => {
      console.error(`Code in "${language}" can't be coloured.`, error);
      return undefined;
    });
  void loading.then((grammar) => knownToReact(loading, grammar));
  return loading;
}

/** Marked like this, a promise that is fulfilled doesn't make its first reader wait. */
function knownToReact<T>(promise: Promise<T>, value: T): Promise<T> {
  return Object.assign(promise, { status: "fulfilled", value });
}

function plainLines(code: string): CodeLineTokens[] {
  return code.split("\n").map((content) => [{ content }]);
}

export function tokenize(
  { core, language }: Grammar,
  code: string,
  scheme: CodeColorScheme,
  grammarState?: GrammarState,
): ThemedToken[][] {
  return core.codeToTokensBase(code, {
    lang: language,
    theme: CODE_THEMES[scheme],
    tokenizeMaxLineLength: LONGEST_COLOURED_LINE,
    // With a limit, a slow machine gets wrong colours.
    tokenizeTimeLimit: 0,
    grammarState,
  });
}

interface Checkpoint {
  language: string;
  scheme: CodeColorScheme;
  /** Whole lines only, with the last line's break. */
  prefix: string;
  tokens: ThemedToken[][];
  state: GrammarState;
}

const MOST_CHECKPOINTS = 4;
let checkpoints: Checkpoint[] = [];

function growingLines(grammar: Grammar, code: string, scheme: CodeColorScheme) {
  const { core, language } = grammar;
  let from: Checkpoint | undefined;
  for (const each of checkpoints) {
    const fits = each.language === language && each.scheme === scheme && code.startsWith(each.prefix);
    if (fits && each.prefix.length > (from?.prefix.length ?? 0)) from = each;
  }
  const finished = code.lastIndexOf("\n") + 1;
  const start = from?.prefix.length ?? 0;
  if (finished > start) {
    const added = tokenize(grammar, code.slice(start, finished - 1), scheme, from?.state);
    const state = core.getLastGrammarState(added);
    if (!state) return tokenize(grammar, code, scheme);
    const tokens = from ? from.tokens.concat(added) : added;
    const next = { language, scheme, prefix: code.slice(0, finished), tokens, state };
    checkpoints = [next, ...checkpoints.filter((each) => each !== from)].slice(0, MOST_CHECKPOINTS);
    from = next;
  }
  const lastLine = tokenize(grammar, code.slice(finished), scheme, from?.state);
  return from ? from.tokens.concat(lastLine) : lastLine;
}
