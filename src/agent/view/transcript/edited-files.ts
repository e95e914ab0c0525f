import type { EditedFile } from "#service-api/messages.ts";
import { countDiffLines } from "../diff/diff-rows.ts";

export interface EditedFileDiff {
  path: string;
  name: string;
  additions: number;
  deletions: number;
  /** Empty where the texts are too large to compare. */
  diffs: { oldText: string; newText: string }[];
}

/** Documents are there to be looked at, not to be reviewed line by line. */
const PREVIEW_FILE_PATTERN = /\.(xlsx?|docx?|pptx?|csv|pdf|md|html?|png|jpe?g|gif|svg|webp)$/i;

export function editedFilesFromTurn(files: readonly EditedFile[]): EditedFileDiff[] {
  return files
    .filter((file) => !PREVIEW_FILE_PATTERN.test(file.path))
    .map(({ path, name, before = "", after = "", tooLarge }) => {
      if (tooLarge) return { path, name, additions: 0, deletions: 0, diffs: [] };
      const { added, removed } = countDiffLines(before, after);
      return {
        path,
        name,
        additions: added,
        deletions: removed,
        diffs: [{ oldText: before, newText: after }],
      };
    });
}
