/*
 * Builds the list of edited files from one of two sources: the tool calls in the messages, or the
 * files that came with the turn. Both leave out documents by their ending and return the same
 * shape, with line counts and diffs.
 */
import type { EditedFileDiff } from "#file/viewer/viewer-target.ts";
import { countDiffLines } from "#rich-text/diff/diff-rows.ts";
import { pathName } from "#rich-text/path-name.ts";
import type { ConversationMessage, EditedFile } from "#service-api/messages.ts";
import { diffsOf, firstLineOf, pickPath } from "#transcript/tool-calls/readers.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";

export type { EditedFileDiff };

/** Documents are there to be looked at, not to be reviewed line by line. */
const PREVIEW_FILE_PATTERN = /\.(xlsx?|docx?|pptx?|csv|pdf|md|html?|png|jpe?g|gif|svg|webp)$/i;

/** What the edits of a turn tell themselves, for agents whose files the service can't follow. */
export function deriveEditedFiles(messages: readonly ConversationMessage[]): EditedFileDiff[] {
  const files = new Map<string, EditedFileDiff>();
  for (const message of messages) {
    if (message.type !== "tool_call") continue;
    const { kind, status, rawInput, locations, content } = toToolCallView(message.raw);
    if (kind !== "edit" || status === "failed") continue;
    const place = pickPath(rawInput, locations);
    const diffs = diffsOf(content);
    // An edit that carries no diff still passes once with an empty one, so that its file is
    // listed, with no lines counted for it.
    for (const each of diffs.length > 0 ? diffs : [{ type: "diff" as const }]) {
      // A diff's own path goes before that of the call, as one call may change several files.
      const { path = place, oldText, newText } = each;
      if (!path || PREVIEW_FILE_PATTERN.test(path)) continue;
      const file = files.get(path) ?? { path, name: pathName(path), additions: 0, deletions: 0, diffs: [] };
      if (oldText !== undefined || newText !== undefined) {
        const firstLine = firstLineOf(each, { rawInput, locations });
        // A missing side counts as empty, so a new file is all additions. Counts add up over
        // edits: +3 −1 and then +2 −0 give +5 −1, with two diffs kept.
        const diff = { oldText: oldText ?? "", newText: newText ?? "", firstLine };
        const { added, removed } = countDiffLines(diff.oldText, diff.newText);
        Object.assign(file, { additions: file.additions + added, deletions: file.deletions + removed });
        file.diffs.push(diff);
      }
      // The file that was touched last stands last.
      files.delete(path);
      files.set(path, file);
    }
  }
  return [...files.values()];
}

export function editedFilesFromTurn(files: readonly EditedFile[]): EditedFileDiff[] {
  return files
    .filter((file) => !PREVIEW_FILE_PATTERN.test(file.path))
    .map(({ path, name, before = "", after = "", tooLarge }) => {
      // Returned before any counting; the empty list of diffs keeps the file's row from opening.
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
