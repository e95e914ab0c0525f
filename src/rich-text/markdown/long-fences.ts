import type { MarkdownIt, Token } from "markdown-it";
import { drawableLine } from "../code/code-view.tsx";

const LONG_TEXT = 50_000;
const LONG_FENCE = 20_000;
/** Some hundred pages. For a log that somebody has pasted the parser would take a minute, and nobody reads it here. */
const LONGEST_PROSE = 500_000;
/** Stands for a fence's content; no text uses this letter. */
const MARK = "\ue0c0";

/**
 * Reads long blocks of code without their content, which the parser would go through letter by letter although nothing
 * in it means anything. Of other text it reads as much as can be drawn.
 */
export function parseMarkdown(
  parser: MarkdownIt,
  text: string,
  environment: Record<string, unknown>,
): Token[] {
  if (text.length < LONG_TEXT) return parser.parse(text, environment);
  const { shortened, contents } = withoutLongFences(text.replaceAll(MARK, ""));
  const prose = drawableProse(shortened);
  const tokens = parser.parse(prose, environment);
  let restored = 0;
  for (const token of tokens) {
    const content = token.type === "fence" && contents[restored];
    if (!content || token.content !== `${MARK}${restored}\n`) continue;
    restored++;
    const [first, end] = token.map ?? [0, 0];
    // The line of the mark stands for all of the content's.
    token.map = [first, end - 1 + content.split("\n").length - 1];
    token.content = content;
  }
  // A fence inside something else, which isn't worth another rule.
  const isWhole = restored === prose.split(MARK).length - 1;
  return isWhole ? tokens : parser.parse(drawableProse(text), environment);
}

function drawableProse(text: string): string {
  const prose = text.split("\n").map(drawableLine).join("\n");
  return prose.length > LONGEST_PROSE ? `${prose.slice(0, LONGEST_PROSE)}…` : prose;
}

function withoutLongFences(text: string): { shortened: string; contents: string[] } {
  const contents: string[] = [];
  const opening = /^(`{3,}|~{3,})[^`\n]*\n/gm;
  let shortened = "";
  let copied = 0;
  for (let match = opening.exec(text); match; match = opening.exec(text)) {
    const start = opening.lastIndex;
    const [, fence = ""] = match;
    const closing = new RegExp(`^ {0,3}${fence[0]}{${fence.length},}[ \\t]*$`, "gm");
    closing.lastIndex = start;
    const end = closing.exec(text)?.index ?? text.length;
    opening.lastIndex = Math.max(start, closing.lastIndex || text.length);
    const content = text.slice(start, end);
    if (content.length < LONG_FENCE || !content.endsWith("\n")) continue;
    shortened += `${text.slice(copied, start)}${MARK}${contents.length}\n`;
    copied = end;
    contents.push(content.replaceAll("\r\n", "\n"));
  }
  return { shortened: shortened + text.slice(copied), contents };
}
