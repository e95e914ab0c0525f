import createMarkdownIt, { type MarkdownIt, type MarkdownItOptions, type StateCore } from "markdown-it";
import { createLruCache } from "../code/lru-cache.ts";

export type MarkdownOptions = Omit<MarkdownItOptions, "html">;

const DEFAULT_OPTIONS: MarkdownOptions = { linkify: false };

/** Every message asks for a parser; few sets of options exist. */
const parsers = createLruCache<MarkdownIt>(10);

export function getMarkdownParser(options: MarkdownOptions = DEFAULT_OPTIONS): MarkdownIt {
  const key = JSON.stringify(options, Object.keys(options).sort());
  const known = parsers.get(key);
  if (known) return known;
  const parser = createMarkdownParser(options);
  parsers.set(key, parser);
  return parser;
}

/** Tags in the source are text: what an agent writes must never become part of the page. */
export function createMarkdownParser(options: MarkdownOptions = DEFAULT_OPTIONS): MarkdownIt {
  const parser = createMarkdownIt({ ...options, html: false });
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
