/** Long blocks of code are read without their content; nobody may notice. */
import { expect, test } from "vitest";
import { parseMarkdown } from "#rich-text/markdown/long-fences.ts";
import { getMarkdownParser } from "#rich-text/markdown/parser.ts";

/**
 * The 3000 lines joined come to 100,889 characters. The asterisks in each of them would turn into
 * emphasis if any line were parsed as prose instead of code.
 */
const lines = Array.from({ length: 3000 }, (_, line) => `const a${line} = "*not* emphasised";`).join("\n");

test.each([
  ["between paragraphs", `Here:\n\n\`\`\`ts\n${lines}\n\`\`\`\n\nThat's *it*.\n\n- one\n- two`],
  ["of two kinds", `~~~\n${lines}\n~~~\n\`\`\`js title\n${lines}\n\`\`\`  \nend`],
  ["that is still being written", `Here:\n\n\`\`\`ts\n${lines}`],
  ["that holds a shorter fence", `\`\`\`\`md\n${lines}\n\`\`\`\nb\n\`\`\`\n\`\`\`\`\nend`],
  ["inside a list", `- a\n\n  \`\`\`ts\n  ${lines.replaceAll("\n", "\n  ")}\n  \`\`\`\n- b`],
  ["with the line ends of another system", `\`\`\`ts\r\n${lines.replaceAll("\n", "\r\n")}\r\n\`\`\`\r\nend`],
])("code %s", (_, text) => {
  const parser = getMarkdownParser();
  // Compares the height of a block, map[1] - map[0], not its place, so a shift of whole blocks
  // goes unnoticed here. Tokens without a map keep null.
  const plain = (tokens: ReturnType<typeof parser.parse>) =>
    tokens.map(({ type, info, content, map }) => ({ type, info, content, height: map && map[1] - map[0] }));
  expect(plain(parseMarkdown(parser, text, {}))).toEqual(plain(parser.parse(text, {})));
});

/**
 * repeat drops the fraction of its count: the nine characters of "a *reef*\n" go in 1,111,111
 * times, which makes 9,999,999 characters.
 */
const MEGABYTES_OF = (words: string) => words.repeat(10_000_000 / words.length);

test.each([
  ["one line", `${MEGABYTES_OF("a *reef* in `code` ")}\n\nThe end`, "The end"],
  ["many lines", MEGABYTES_OF("a *reef*\n"), "…"],
  ["code and one line", `\`\`\`txt\n${lines}\n\`\`\`\n\n${MEGABYTES_OF("a *reef* ")}\n\nThe end`, "The end"],
])("of %s of ten megabytes only that is read which can be drawn", (_, text, end) => {
  const tokens = parseMarkdown(getMarkdownParser(), text, {});
  const drawn = tokens.map(({ content }) => content).join("");
  // The limit leaves room for the whole code block of the third case, about 100,000 characters,
  // but not for ten megabytes of prose.
  expect(drawn.length).toBeLessThan(600_000);
  // A paragraph after the huge one must still be drawn; where the text ends inside the huge part,
  // an ellipsis marks the cut.
  expect(drawn.endsWith(end)).toBe(true);
  // Copied from its card, code is whole.
  expect(drawn.includes(lines)).toBe(text.includes(lines));
});
