import { compareLines } from "./compare-lines.ts";

export interface DiffRow {
  kind: "line";
  sign: "add" | "del" | "context";
  /** Counted from 1; absent for a line that the old text lacks. */
  oldLine?: number;
  /** Absent for a line that the new text lacks. */
  newLine?: number;
  content: string;
}

/** A folded stretch of unchanged lines. */
export interface DiffGap {
  kind: "gap";
  /** Place of the stretch's first row in the unfolded list. */
  key: number;
  /** Rows that are still hidden. */
  count: number;
  hunkHeader?: string;
}

/** How many rows of a stretch are shown at its start and at its end. */
export interface DiffExpansion {
  top: number;
  bottom: number;
}

export const DIFF_CONTEXT_LINES = 3;

/** A card, its line and the list of edited files all ask about the same change. */
const RECENT_CHANGES = 16;
let recentChanges: {
  oldText: string;
  newText: string;
  firstLine: number;
  firstOldLine: number;
  rows: DiffRow[];
}[] = [];

/** The texts may be pieces: then the lines are those with which they begin in their file. */
export function buildDiffRows(
  oldText: string,
  newText: string,
  firstLine = 1,
  firstOldLine = firstLine,
): DiffRow[] {
  const known = recentChanges.find(
    (each) =>
      each.oldText === oldText &&
      each.newText === newText &&
      each.firstLine === firstLine &&
      each.firstOldLine === firstOldLine,
  );
  if (known) return known.rows;
  const rows = compareTexts(oldText, newText, firstLine, firstOldLine);
  recentChanges = [{ oldText, newText, firstLine, firstOldLine, rows }, ...recentChanges].slice(
    0,
    RECENT_CHANGES,
  );
  return rows;
}

function compareTexts(oldText: string, newText: string, firstLine: number, firstOldLine: number): DiffRow[] {
  const rows: DiffRow[] = [];
  let oldLine = firstOldLine;
  let newLine = firstLine;
  for (const { sign, lines } of compareLines(linesOf(oldText), linesOf(newText))) {
    for (const content of lines) {
      rows.push({
        kind: "line",
        sign,
        oldLine: sign === "add" ? undefined : oldLine++,
        newLine: sign === "del" ? undefined : newLine++,
        content,
      });
    }
  }
  return rows;
}

/** Line ends of another system and a missing last one are no changes. */
function linesOf(text: string): string[] {
  if (text === "") return [];
  const lines = text.replaceAll("\r\n", "\n").split("\n");
  return lines.at(-1) === "" ? lines.slice(0, -1) : lines;
}

export function foldDiffRows(
  rows: DiffRow[],
  context = DIFF_CONTEXT_LINES,
  expansions: ReadonlyMap<number, DiffExpansion> = new Map(),
): (DiffRow | DiffGap)[] {
  const visible = rowsNearChanges(rows, context);
  const folded: (DiffRow | DiffGap)[] = [];
  for (let start = 0; start < rows.length; ) {
    let end = start;
    while (end < rows.length && visible[end] === visible[start]) end++;
    const stretch = rows.slice(start, end);
    if (visible[start]) {
      folded.push(...stretch);
    } else {
      const { top = 0, bottom = 0 } = expansions.get(start) ?? {};
      const shownFirst = Math.min(top, stretch.length);
      const shownLast = Math.min(bottom, stretch.length - shownFirst);
      const count = stretch.length - shownFirst - shownLast;
      folded.push(...stretch.slice(0, shownFirst));
      if (count > 0) folded.push({ kind: "gap", key: start, count });
      folded.push(...stretch.slice(stretch.length - shownLast));
    }
    start = end;
  }
  addHunkHeaders(folded);
  return folded;
}

function rowsNearChanges(rows: DiffRow[], context: number): boolean[] {
  const visible = new Array<boolean>(rows.length).fill(false);
  let changed = false;
  rows.forEach((row, index) => {
    if (row.sign === "context") return;
    changed = true;
    visible.fill(true, Math.max(0, index - context), index + context + 1);
  });
  return changed ? visible : visible.fill(true);
}

function addHunkHeaders(folded: (DiffRow | DiffGap)[]): void {
  folded.forEach((gap, index) => {
    if (gap.kind !== "gap") return;
    const oldLines: number[] = [];
    const newLines: number[] = [];
    for (let next = index + 1; next < folded.length; next++) {
      const row = folded[next];
      if (row?.kind !== "line") break;
      if (row.oldLine) oldLines.push(row.oldLine);
      if (row.newLine) newLines.push(row.newLine);
    }
    if (oldLines.length === 0 || newLines.length === 0) return;
    gap.hunkHeader = `@@ -${oldLines[0]},${oldLines.length} +${newLines[0]},${newLines.length} @@`;
  });
}

export function countDiffLines(oldText: string, newText: string): { added: number; removed: number } {
  const rows = buildDiffRows(oldText, newText);
  return {
    added: rows.filter((row) => row.sign === "add").length,
    removed: rows.filter((row) => row.sign === "del").length,
  };
}

const DIFF_LANGUAGE_BY_EXTENSION: Record<string, string> = {
  ts: "typescript",
  tsx: "tsx",
  js: "javascript",
  mjs: "javascript",
  cjs: "javascript",
  jsx: "jsx",
  json: "json",
  css: "css",
  html: "html",
  htm: "html",
  py: "python",
  java: "java",
  sql: "sql",
  yaml: "yaml",
  yml: "yaml",
  md: "markdown",
  markdown: "markdown",
  xml: "xml",
};

export function languageFromPath(path = ""): string {
  const extension = /[^/\\]\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase();
  return (extension && DIFF_LANGUAGE_BY_EXTENSION[extension]) || "plaintext";
}
