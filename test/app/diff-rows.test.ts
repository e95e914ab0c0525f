/*
 * Compares two texts line by line and checks the rows that come out, first built and then folded.
 * Each row carries a sign and its line numbers on both sides, and a run of unchanged rows can
 * shrink to a gap. The tests look at short forms of the rows, except for the large text, where
 * both sides are put together again from them.
 */
import { expect, test } from "vitest";
import { buildDiffRows, foldDiffRows } from "#rich-text/diff/diff-rows.ts";

const lines = (count: number) => Array.from({ length: count }, (_, index) => `line ${index + 1}`);

/** A folded comparison in a few words: "47-53" for lines that show, "(46)" for those that don't. */
function shape(rows: ReturnType<typeof foldDiffRows>): string[] {
  return rows.map((row) =>
    row.kind === "gap"
      ? `(${row.count}) ${row.hunkHeader ?? ""}`.trim()
      : `${{ add: "+", del: "-", context: " " }[row.sign]}${row.oldLine ?? ""}|${row.newLine ?? ""}`,
  );
}

test("unchanged lines fold away around a change, and come back step by step", () => {
  const before = lines(100).join("\n");
  const rows = buildDiffRows(before, before.replace("line 50\n", "changed\n"));
  const around = [" 47|47", " 48|48", " 49|49", "-50|", "+|50", " 51|51", " 52|52", " 53|53"];
  expect(shape(foldDiffRows(rows))).toEqual(["(46) @@ -47,7 +47,7 @@", ...around, "(47)"]);
  const opened = foldDiffRows(rows, 3, new Map([[0, { top: 1, bottom: 44 }]]));
  expect(shape(opened).slice(0, 3)).toEqual([" 1|1", "(1) @@ -3,51 +3,51 @@", " 3|3"]);
});

test.each([
  ["the same text with other line ends", "a\r\nb\r\n", "a\nb", [" 1|1", " 2|2"]],
  ["a new file", "", "a\nb\n", ["+|1", "+|2"]],
  ["an emptied file", "a\n", "", ["-1|"]],
  ["a blank line more", "a\n", "a\n\n", [" 1|1", "+|2"]],
])("%s", (_, before, after, expected) => {
  expect(shape(foldDiffRows(buildDiffRows(before, after)))).toEqual(expected);
});

test("heavily changed texts are compared at their common lines, and nothing of either is lost", () => {
  const before = lines(20_000);
  const after = before.flatMap((line, index) =>
    index % 5 === 0 ? [`${line} changed`] : index % 97 === 0 ? [line, "}", "}"] : [line],
  );
  const rows = buildDiffRows(before.join("\n"), after.join("\n"));
  // Leaving out the added rows gives the old text, leaving out the deleted ones the new text.
  const side = (sign: string) => rows.filter((row) => row.sign !== sign).map((row) => row.content);
  expect(side("add")).toEqual(before);
  expect(side("del")).toEqual(after);
  // Every fifth of 20,000 lines is changed, so more than 4000 deletions would mean that common
  // lines were missed.
  expect(rows.filter((row) => row.sign === "del")).toHaveLength(4000);
});
