/** What people write in prompts beyond Markdown. */
import { expect, test } from "vitest";
import { getMarkdownParser } from "#rich-text/markdown/parser.ts";

const features = { slashCommand: true, atFile: true, contextInfo: true };
const note = '<system-reminder aria-label="Selection">lines @a.ts /b</system-reminder>';

test.each([
  ["open @docs/plan.md#L12 now", ["at_file docs/plan.md#L12"]],
  ["@a.ts @b.ts", ["at_file a.ts", "at_file b.ts"]],
  ["me@example.org, @plan.md, and `@c.ts`", []],
  ["/review:deep go", ["slash_command review:deep"]],
  ["a/b / and /usr/bin", []],
  [`see ${note}`, [`context_info ${note}`]],
  [`<system-reminder aria-label="Selection">over\ntwo lines</system-reminder>`, []],
  ["as shown[^1], not [^ 1] or [^]", ["footnote_ref "]],
])("%s", (text, expected) => {
  // Taken out below, so that a case lists nothing but the special tokens; an empty list means that
  // all stayed ordinary text or code.
  const plain = new Set(["text", "softbreak", "code_inline"]);
  // Inline tokens are the children of block tokens, hence the flattening.
  const found = getMarkdownParser(undefined, features)
    .parse(text, {})
    .flatMap((token) => token.children ?? [])
    .filter((token) => !plain.has(token.type))
    .map((token) => `${token.type} ${token.content}`);
  // A token reads as type, space and content, so a footnote without content ends in a space.
  expect(found).toEqual(expected);
});
