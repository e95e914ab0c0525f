/**
 * Colours code in a thread of its own: a language's rules are made ready when they first meet a line, and for some this
 * one line takes longer than a page may stand still.
 */
import { createHighlighterCore, type GrammarState } from "shiki/core";
import { createOnigurumaEngine } from "shiki/engine/oniguruma";
import githubDark from "shiki/themes/github-dark.mjs";
import githubLight from "shiki/themes/github-light.mjs";
import loadWasm from "shiki/wasm";
import type { CodeColorScheme, CodeLineTokens, FromColourer, ToColourer } from "./colour-messages.ts";
import { NOTEBOOK_DARK, NOTEBOOK_LIGHT } from "./notebook-themes.ts";

const THEMES: Record<CodeColorScheme, string> = {
  light: "github-light",
  dark: "github-dark",
  "jupyter-light": "jupyter-light",
  "jupyter-dark": "jupyter-dark",
};

/** A line beyond this is data, not code. */
const LONGEST_COLOURED_LINE = 2000;
/** The page draws what has come before it gets more. */
const LINES_AT_ONCE = 200;
const SLICE_MS = 20;

interface Text extends Pick<Extract<ToColourer, { say: "lines" }>, "language" | "scheme" | "version"> {
  lines: string[];
  wanted: number;
  /** What the rules know behind each line that has its colours. */
  states: (GrammarState | undefined)[];
}

const texts = new Map<number, Text>();
const highlighter = createHighlighterCore({
  engine: createOnigurumaEngine(loadWasm),
  themes: [githubLight, githubDark, NOTEBOOK_LIGHT, NOTEBOOK_DARK],
  langs: [],
});

const HEAR: { [Say in ToColourer["say"]]: (message: Extract<ToColourer, { say: Say }>) => unknown } = {
  grammar: async ({ grammar }) => (await highlighter).loadLanguage(...grammar),
  lines({ text: id, start, lines, wanted, ...rest }) {
    const known = texts.get(id);
    texts.set(id, {
      ...rest,
      wanted,
      lines: [...(known?.lines.slice(0, start) ?? []), ...lines],
      states: known?.states.slice(0, start) ?? [],
    });
  },
  want({ text: id, wanted }) {
    const text = texts.get(id);
    if (text) text.wanted = Math.max(text.wanted, wanted);
  },
  end: ({ text: id }) => texts.delete(id),
};

let isAtWork = false;
addEventListener("message", async ({ data }: MessageEvent<ToColourer>) => {
  await HEAR[data.say](data as never);
  if (isAtWork) return;
  isAtWork = true;
  await work();
  isAtWork = false;
});

async function work(): Promise<void> {
  const core = await highlighter;
  for (;;) {
    // What was asked for last is what somebody looks at.
    const [id, text] = [...texts].findLast(([, each]) => isWaiting(each, core.getLoadedLanguages())) ?? [];
    if (id === undefined || !text) return;
    const start = text.states.length;
    const end = performance.now() + SLICE_MS;
    const tokens: CodeLineTokens[] = [];
    while (text.states.length < Math.min(text.wanted, text.lines.length)) {
      const line = text.lines[text.states.length] ?? "";
      const coloured = core.codeToTokensBase(line, {
        lang: text.language,
        theme: THEMES[text.scheme],
        tokenizeMaxLineLength: LONGEST_COLOURED_LINE,
        // With a limit, a slow machine gets wrong colours.
        tokenizeTimeLimit: 0,
        grammarState: text.states.at(-1),
      });
      text.states.push(core.getLastGrammarState(coloured) ?? text.states.at(-1));
      tokens.push(joined(coloured[0] ?? []));
      if (tokens.length === LINES_AT_ONCE || performance.now() > end) break;
    }
    postMessage({ text: id, version: text.version, start, tokens } satisfies FromColourer);
    // New messages come in between two slices.
    await new Promise((resolve) => setTimeout(resolve));
  }
}

function isWaiting({ states, wanted, lines, language }: Text, loaded: string[]): boolean {
  return states.length < Math.min(wanted, lines.length) && loaded.includes(language);
}

/** Neighbours of one colour are one piece for the page. */
function joined(tokens: CodeLineTokens): CodeLineTokens {
  const pieces: CodeLineTokens = [];
  for (const { content, color } of tokens) {
    const last = pieces.at(-1);
    if (last && (last.color === color || content.trim() === "")) last.content += content;
    else pieces.push({ content, color });
  }
  return pieces;
}
