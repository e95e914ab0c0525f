/**
 * Tables as plain text. Only where each row begins is kept, and its cells are read when it is drawn: a million strings
 * would cost the page more than the table's whole text.
 */
import type { SlicedWork } from "./in-slices.ts";

export interface TableFormat {
  /** What lines begin with that are no rows. */
  comments: string[];
  /** The columns' names, or those in the last comment that has several. */
  header: string[] | "last comment";
}

export interface Table {
  header: string[];
  /** Where each begins in the text. */
  rows: number[];
  cells(row: number): string[];
  /** The comments. */
  preamble: string[];
}

const names = (text: string) => text.split(" ");
const GFF: TableFormat = {
  comments: ["##", "#"],
  header: names("seqid source type start end score strand phase attributes"),
};

/** By extension. All have tabs between their cells, and quotes mean nothing there. */
export const BIO_TABLE_FORMATS: Record<string, TableFormat> = {
  vcf: { comments: ["##", "#"], header: "last comment" },
  bed: {
    comments: ["#", "track", "browser"],
    header: names(
      "chrom chromStart chromEnd name score strand thickStart thickEnd itemRgb blockCount blockSizes blockStarts",
    ),
  },
  gff: GFF,
  gff3: GFF,
  gtf: GFF,
  sam: {
    comments: ["@"],
    header: names("QNAME FLAG RNAME POS MAPQ CIGAR RNEXT PNEXT TLEN SEQ QUAL"),
  },
};

const DELIMITERS = [",", "\t", ";", "|"];
const QUOTE = 34;
const NEW_LINE = 10;
const RETURN = 13;
const LETTERS_PER_STEP = 100_000;

/** Without a format the first row names the columns, and tells what stands between cells. */
export function* parseDelimitedTable(text: string, format?: TableFormat): SlicedWork<Table> {
  const start = text.startsWith("\uFEFF") ? 1 : 0;
  const delimiter = format ? "\t" : sniffDelimiter(text, start);
  const hasQuotes = !format;
  const rows: number[] = [];
  const preamble: string[] = [];
  let width = 0;
  let at = start;
  let nextPause = LETTERS_PER_STEP;
  while (at < text.length) {
    const comment = format && commentAt(text, at, format.comments);
    const row = findRowEnd(text, at, delimiter, hasQuotes);
    if (comment) preamble.push(text.slice(at, row.end));
    else {
      rows.push(at);
      width = Math.max(width, row.cells);
    }
    at = row.next;
    if (at > nextPause) {
      nextPause = at + LETTERS_PER_STEP;
      yield;
    }
  }

  const cells = (row: number) => readCells(text, row, delimiter, hasQuotes);
  let header: string[];
  if (!format) header = rows.length > 0 ? cells(rows.shift() as number) : [];
  else if (format.header === "last comment") header = takeHeader(preamble, format.comments);
  else header = format.header.slice(0, width);
  return {
    header: [...header, ...Array(Math.max(0, width - header.length)).fill("")],
    rows,
    cells,
    preamble,
  };
}

/** Whichever stands most often in the first row, outside of quotes. */
function sniffDelimiter(text: string, start: number): string {
  const { end } = findRowEnd(text, start, "", true);
  const unquoted = text.slice(start, end).replace(/"[^"]*("|$)/g, "");
  const count = (delimiter: string) => unquoted.split(delimiter).length;
  return DELIMITERS.reduce((best, each) => (count(each) > count(best) ? each : best));
}

/** A quote switches between text as it is and text that delimiters divide; a doubled one switches twice. */
function findRowEnd(text: string, start: number, delimiter: string, hasQuotes: boolean) {
  const divider = delimiter.charCodeAt(0);
  let cells = 1;
  let isQuoted = false;
  let end = start;
  for (; end < text.length; end++) {
    const letter = text.charCodeAt(end);
    if (letter === QUOTE && hasQuotes) isQuoted = !isQuoted;
    else if (isQuoted) continue;
    else if (letter === divider) cells++;
    else if (letter === NEW_LINE || letter === RETURN) break;
  }
  const isPair = text.charCodeAt(end) === RETURN && text.charCodeAt(end + 1) === NEW_LINE;
  return { end, next: end + (isPair ? 2 : 1), cells };
}

function readCells(text: string, start: number, delimiter: string, hasQuotes: boolean): string[] {
  const row = text.slice(start, findRowEnd(text, start, delimiter, hasQuotes).end);
  if (!hasQuotes || !row.includes('"')) return row.split(delimiter);
  const cells = [""];
  // Every second piece stood in quotes; an empty one between two of those was a doubled quote.
  row.split('"').forEach((piece, index, pieces) => {
    const isQuoted = index % 2 === 1;
    if (isQuoted) cells.push(`${cells.pop()}${piece}`);
    else if (piece === "" && index > 0 && index < pieces.length - 1) cells.push(`${cells.pop()}"`);
    else {
      const [rest = "", ...further] = piece.split(delimiter);
      cells.push(`${cells.pop()}${rest}`, ...further);
    }
  });
  return cells;
}

function commentAt(text: string, at: number, comments: string[]): boolean {
  return comments.some((comment) => text.startsWith(comment, at));
}

function takeHeader(preamble: string[], comments: string[]): string[] {
  const index = preamble.findLastIndex((line) => line.includes("\t"));
  if (index < 0) return [];
  const [line = ""] = preamble.splice(index, 1);
  const mark = comments.filter((comment) => line.startsWith(comment)).sort((a, b) => b.length - a.length)[0];
  return line.slice(mark?.length).split("\t");
}
