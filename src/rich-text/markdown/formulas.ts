import type { MarkdownIt } from "markdown-it";
import texmath from "markdown-it-texmath";

// The extension knows this pair only as a block of its own; models also write it inside a paragraph.
texmath.rules.bracketsInText = {
  inline: [{ name: "math_inline_double", rex: /\\\[([\s\S]+?)\\\]/gy, tag: "\\[", tmpl: "" }],
  block: [],
};

/** Finds formulas; the page draws them once its typesetter is there, so the parser needs none. */
export function addFormulas(parser: MarkdownIt): void {
  parser.use(texmath, {
    engine: { renderToString: (formula: string) => formula },
    delimiters: ["brackets", "bracketsInText", "dollars"],
  });
}
