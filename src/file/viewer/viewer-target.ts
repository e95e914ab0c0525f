import { pluginIdFromAppRoute } from "#plugin-ui/look-ups.ts";
import { toWorkspaceRelative } from "../workspace-path.ts";

export interface EditedFileDiff {
  path: string;
  name: string;
  additions: number;
  deletions: number;
  /** Empty where the texts are too large to compare. */
  diffs: FileChange[];
}

export interface FileChange {
  oldText: string;
  newText: string;
  /** Where in the file the texts begin; null when nobody knows. */
  firstLine?: number | null;
  /** Where the old text begins, if elsewhere. */
  firstOldLine?: number;
}

/** What one tab beside the conversation shows. */
export type FileViewerTarget =
  /** The tool call is one that is writing the file just now. */
  | { kind: "file"; path: string; streamingToolCallId?: string }
  | { kind: "diff"; files: EditedFileDiff[]; selectedPath: string }
  | { kind: "content"; title: string; text: string }
  /** The text is what an agent has fetched from the address. */
  | { kind: "web"; url: string; text?: string; title?: string }
  | { kind: "commit"; cwd: string; sha: string }
  | { kind: "gitDiff"; cwd: string; path: string; staged: boolean }
  /** The address is the route of a plug-in's page. */
  | { kind: "pluginUri"; url: string; title: string }
  | { kind: "subAgent" };

/** Targets with the same id are the same tab, whatever else they hold. */
export function fileViewerTabId(target: FileViewerTarget, workspaceRoot: string | null): string {
  switch (target.kind) {
    case "file":
      return `file:${toWorkspaceRelative(target.path, workspaceRoot)}`;
    case "diff":
      return `diff:${JSON.stringify(target.files.map(({ path }) => path))}`;
    case "content":
      return `content:${target.title}`;
    case "web":
      return `web:${target.url}`;
    case "commit":
      return `commit:${target.cwd}@${target.sha}`;
    case "gitDiff":
      return `gitDiff:${target.cwd}@${target.path}@${target.staged}`;
    case "pluginUri":
      return `pluginUri:${pluginIdFromAppRoute(target.url) ?? target.url}`;
    case "subAgent":
      return "subAgent";
  }
}
