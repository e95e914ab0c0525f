/*
 * Feeds short texts to the parsers of tables, sequences, long pages and scenes, and compares whole
 * results, so that a change in one edge case shows. The table and sequence parsers work in slices,
 * and finish runs them to their end at one go. The other two return their result at once. No state
 * is shared between the tests.
 */
import { expect, test } from "vitest";
import { BIO_TABLE_FORMATS, parseDelimitedTable } from "#file/preview/delimited-table.ts";
import { parseFasta } from "#file/preview/fasta.ts";
import type { SlicedWork } from "#file/preview/in-slices.ts";
import { markdownSections } from "#file/preview/markdown-sections.ts";
import { rewriteMolViewSpecUrls } from "#file/structure/scene-addresses.ts";

/**
 * Steps the generator until it is done. What it yields on the way is dropped, because the result
 * is the value that it returns.
 */
function finish<Result>(work: SlicedWork<Result>): Result {
  let step = work.next();
  while (!step.done) step = work.next();
  return step.value;
}

test("tables are read as programs write them", () => {
  // The separator is the one that fits the header best: "a,b\tc,d" has two commas and one tab, so
  // the tab stays inside a cell. Where a row is longer than the header, the header grows by empty
  // names, and a blank line between rows counts as a row with one empty cell.
  const cases: [text: string, header: string[], rows: string[][], format?: string][] = [
    ["\uFEFFsite,cover\nNorth,12\n", ["site", "cover"], [["North", "12"]]],
    ['"a,b";c\r\n1;2', ["a,b", "c"], [["1", "2"]]],
    ["a,b\tc,d\n", ["a", "b\tc", "d"], []],
    [
      'a,b\n"say ""hi""","two\nlines"\n"""",x"y,z"',
      ["a", "b"],
      [
        ['say "hi"', "two\nlines"],
        ['"', "xy,z"],
      ],
    ],
    ['a,b\n"never closed,\n1', ["a", "b"], [["never closed,\n1"]]],
    ["a|b\n1|2|3\n\n4", ["a", "b", ""], [["1", "2", "3"], [""], ["4"]]],
    ["", [], []],
    ['##x\n#CHROM\tPOS\n1\t5"\n', ["CHROM", "POS"], [["1", '5"']], "vcf"],
    ["track x\nchr1\t1\t2\n#end", ["chrom", "chromStart", "chromEnd"], [["chr1", "1", "2"]], "bed"],
  ];
  for (const [text, header, rows, format] of cases) {
    const table = finish(parseDelimitedTable(text, format ? BIO_TABLE_FORMATS[format] : undefined));
    expect({ header: table.header, rows: table.rows.map(table.cells) }, text).toEqual({ header, rows });
  }
});

test("sequences are read, and told by their letters", () => {
  // Letters before the first ">" belong to no record and are dropped, as is the ";" line. White
  // space goes from the sequence but stays in the description.
  const text = "lost\n>s1 first  site\r\nACG T\r\n;remark\nNN-\n>s2\n>\nacg";
  expect(finish(parseFasta(text))).toEqual({
    kind: "nucleotide",
    records: [
      { id: "s1", description: "first  site", sequence: "ACGTNN-" },
      { id: "s2", description: "", sequence: "" },
      { id: "", description: "", sequence: "acg" },
    ],
  });
  expect(finish(parseFasta(">p\nMKV")).kind).toBe("protein");
});

test("a long page is cut only where its pieces mean the same by themselves", () => {
  // The fence has four backticks, so the line of three inside doesn't close it, and none of the
  // blank lines in it may become a cut.
  const code = `\`\`\`\`ts\n${"const a = 1;\n\n".repeat(500)}\`\`\`\nstill code\n\n\`\`\`\`\n\n`;
  const list = "- one\n\n  more of it\n\n".repeat(300);
  const text = `# Reefs\n\n${code}${list}See [that][map].\n\n${"Corals.\n\n".repeat(600)}[map]: https://reef.test`;
  const sections = markdownSections(text);
  const definition = "\n\n[map]: https://reef.test";
  expect(sections.every((section) => section.endsWith(definition))).toBe(true);
  // Without the definition added to each section, the pieces must join to the text again, so
  // nothing is lost or doubled at a cut.
  expect(sections.map((section) => section.slice(0, -definition.length)).join("")).toBe(`${text}\n`);
  expect(sections.length).toBeGreaterThan(5);
  expect(sections[0]).toContain(code);
  // A section that began with white space would be the indented rest of a list item, torn from its
  // list.
  expect(sections.filter((section) => /^\s/.test(section))).toEqual([]);
});

test("a scene finds the files that lie beside it", () => {
  const node = (url: unknown) => ({ params: { url, color: "red" } });
  const scene = (url: unknown) => ({
    root: { children: [node(url)] },
    snapshots: [{ root: node(url) }],
    title: "kept",
  });
  // Addresses count from studies/new, the folder of the scene: "../a.pdb" becomes studies/a.pdb.
  // One slash starts at the top of the workspace, while two begin an address with a host, which
  // stays as it is.
  const cases: [given: unknown, found: unknown][] = [
    ["../a.pdb", "raw:studies/a.pdb"],
    ["/top.pdb", "raw:top.pdb"],
    [
      ["./b.cif", "https://x.test/c.cif"],
      ["raw:studies/new/b.cif", "https://x.test/c.cif"],
    ],
    ["//x.test/d", "//x.test/d"],
  ];
  for (const [given, found] of cases) {
    const rewritten = rewriteMolViewSpecUrls(scene(given), "studies/new/scene.mvsj", (path) => `raw:${path}`);
    expect(rewritten).toEqual(scene(found));
  }
});
