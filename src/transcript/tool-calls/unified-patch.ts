/** A piece of a file before and after a change. */
export interface PatchPiece {
  oldText: string;
  newText: string;
  /** The line of the changed file with which it begins, counted from 1. */
  line: number;
}

const PIECE = /^@@ -\d+(?:,\d+)? \+(\d+)(?:,\d+)? @@/;

/** The pieces of a patch that changes one file; what stands before the first one only names the file. */
export function piecesOfPatch(patch: string): PatchPiece[] {
  const pieces: { before: string[]; after: string[]; line: number }[] = [];
  for (const text of patch.split("\n")) {
    const line = PIECE.exec(text)?.[1];
    const piece = pieces.at(-1);
    if (line) pieces.push({ before: [], after: [], line: Math.max(1, Number(line)) });
    else if (piece && /^[ -]/.test(text)) piece.before.push(text.slice(1));
    if (!line && piece && /^[ +]/.test(text)) piece.after.push(text.slice(1));
  }
  return pieces.map(({ before, after, line }) => ({
    oldText: before.join("\n"),
    newText: after.join("\n"),
    line,
  }));
}
