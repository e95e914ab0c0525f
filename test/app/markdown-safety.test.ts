/** What an agent writes comes from files and pages that anybody may have made; none of it may act in the window. */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { Markdown } from "#rich-text/markdown/markdown.tsx";

/**
 * Static markup holds exactly what React would put into the page, so a plain search of the string
 * shows whether a tag has become real.
 */
const draw = (text: string) => renderToStaticMarkup(createElement(Markdown, { text }));

test.each([
  ["a script", "<script>alert(1)</script>"],
  ["a picture with a handler", 'before <img src=x onerror="alert(1)"> after'],
  ["a frame in a list", "- <iframe src='https://evil.example'></iframe>"],
  ["markup in a table", "| a |\n|---|\n| <b onclick=alert(1)>x</b> |"],
  ["markup in a link's text", "[<svg onload=alert(1)>](https://example.org)"],
])("%s shows as text", (_, text) => {
  // The first half finds a live tag. The second finds a handler such as onclick= inside a tag of
  // another kind. Escaped text starts with &lt; and matches neither.
  expect(draw(text)).not.toMatch(/<(script|iframe|svg|b)\b|<[^>]*\son\w+=/i);
  // Without this, markup that was silently dropped would pass too; it has to stay readable.
  expect(draw(text)).toContain("&lt;");
});

// Markdown decodes &#106; to j, so the address must be judged after decoding. Paths, routes and
// addresses without a scheme are refused as well.
test.each([
  "javascript:alert(1)",
  "JaVaScRiPt:alert(1)",
  "&#106;avascript:alert(1)",
  "data:text/html,<script>alert(1)</script>",
  "file:///etc/passwd",
  "vbscript:x",
  "src/main.ts",
  "#/conversation/other",
  "//evil.example",
])("the address %s leads nowhere", (address) => {
  expect(draw(`[open](${address})`)).not.toContain("<a");
});

test("a web link opens outside of the window", () => {
  expect(draw("[open](https://example.org/a?b=1)")).toMatch(
    /<a [^>]*href="https:\/\/example\.org\/a\?b=1" target="_blank" rel="noopener noreferrer"/,
  );
});

test.each(["https://evil.example/?words=secret", "//evil.example/a.png", "http://127.0.0.1:1/a.png"])(
  "the picture %s is not loaded unasked",
  (address) => {
    expect(draw(`![chart](${address})`)).not.toContain("<img");
    // A reference takes another way through the parser than an inline address, so both forms are
    // tried.
    expect(draw(`![chart][1]\n\n[1]: ${address}`)).not.toContain("<img");
  },
);

test("a picture that lies in the text shows", () => {
  expect(draw("![dot](data:image/gif;base64,R0lGODlhAQABAAAAACw=)")).toMatch(/<img [^>]*src="data:image/);
});
