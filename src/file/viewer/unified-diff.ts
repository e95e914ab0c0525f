import { pathName } from "#rich-text/path-name.ts";
import type { EditedFileDiff } from "./viewer-target.ts";

const FILE = /^diff --git (?:a\/(.+?) )?b\/(.+)$/;
/** Tell the name exactly, where the first line could be read in two ways. */
const NEW_NAME = /^(?:\+\+\+ b\/|rename to )(.+?)\t?$/;
const HUNK = /^@@ -(\d+)(?:,(\d+))? \+(\d+)(?:,(\d+))? @@/;

/** Reads what git tells of changes. A file without any hunk is one that it can't compare, or has only renamed. */
export function parseUnifiedDiff(text: string): EditedFileDiff[] {
  const files: EditedFileDiff[] = [];
  let diff: EditedFileDiff["diffs"][number] | undefined;
  let [oldLeft, newLeft] = [0, 0];
  for (const line of text.split("\n")) {
    const file = files.at(-1);
    if (file && diff && (oldLeft > 0 || newLeft > 0)) {
      // Only the counts tell a removed line "-- x" from the head of the next file.
      const [sign, content] = [line[0], `${line.slice(1)}\n`];
      if (sign === "\\") continue;
      if (sign !== "+") {
        diff.oldText += content;
        oldLeft--;
      }
      if (sign !== "-") {
        diff.newText += content;
        newLeft--;
      }
      if (sign === "+") file.additions++;
      if (sign === "-") file.deletions++;
      continue;
    }
    const [, oldPath, newPath] = FILE.exec(line) ?? [];
    if (newPath) {
      const path = newPath === "/dev/null" && oldPath ? oldPath : newPath;
      files.push({ path, name: pathName(path), additions: 0, deletions: 0, diffs: [] });
      diff = undefined;
      continue;
    }
    if (!file) continue;
    const [, path] = (file.diffs.length === 0 && NEW_NAME.exec(line)) || [];
    if (path) Object.assign(file, { path, name: pathName(path) });
    const [, oldStart, oldCount = 1, newStart, newCount = 1] = HUNK.exec(line) ?? [];
    if (!newStart) continue;
    [oldLeft, newLeft] = [Number(oldCount), Number(newCount)];
    diff = { oldText: "", newText: "", firstLine: Number(newStart), firstOldLine: Number(oldStart) };
    file.diffs.push(diff);
  }
  return files;
}
