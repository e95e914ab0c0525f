import createMarkdownIt, { type MarkdownIt, type MarkdownItOptions, type StateCore } from "markdown-it";
import abbreviations from "markdown-it-abbr";
import definitionLists from "markdown-it-deflist";
import insertedText from "markdown-it-ins";
import markedText from "markdown-it-mark";
import { createLruCache } from "../code/lru-cache.ts";
import { addAppTokens, addFootnoteReferences, type MarkdownFeatures } from "./app-tokens.ts";
import { addFormulas } from "./formulas.ts";

export type MarkdownOptions = Omit<MarkdownItOptions, "html">;

const DEFAULT_OPTIONS: MarkdownOptions = { linkify: false };

/** Every message asks for a parser; few sets of options exist. */
const parsers = createLruCache<MarkdownIt>(10);

export function getMarkdownParser(
  options: MarkdownOptions = DEFAULT_OPTIONS,
  features: MarkdownFeatures = {},
): MarkdownIt {
  const key = sortedJson(options) + sortedJson(features);
  const known = parsers.get(key);
  if (known) return known;
  const parser = createMarkdownParser(options, features);
  parsers.set(key, parser);
  return parser;
}

function sortedJson(record: object): string {
  return JSON.stringify(record, Object.keys(record).sort());
}

/** Tags in the source are text: what an agent writes must never become part of the page. */
export function createMarkdownParser(
  options: MarkdownOptions = DEFAULT_OPTIONS,
  features: MarkdownFeatures = {},
): MarkdownIt {
  const parser = createMarkdownIt({ ...options, html: false });
  addFootnoteReferences(parser);
  parser.use(abbreviations).use(definitionLists).use(insertedText).use(markedText);
  addFormulas(parser);
  addAppTokens(parser, features);
  parser.core.ruler.push(GROWTH_DOT, addGrowthDot);
  return parser;
}

/** Stands behind the last word of a text that is still being written. */
export const GROWTH_DOT = "growth_dot";

function addGrowthDot(state: StateCore): void {
  if (!state.env.textGrowing) return;
  const last = state.tokens.findLast((token) => token.nesting >= 0);
  if (last?.type === "inline") last.children?.push(new state.Token(GROWTH_DOT, "", 0));
}
