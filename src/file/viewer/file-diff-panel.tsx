/*
 * Lists changed files as sections that unfold, each headed by its name, folder and line counts and
 * holding one card for each change. The panel settles which section starts open, and the section
 * itself decides whether it can be opened at all. The workspace root from the store shortens the
 * folder, and one handler for line comments serves all cards of a section.
 */
import { DiffCard } from "#rich-text/diff/diff-card.tsx";
import { DiffStat } from "#rich-text/diff/diff-stat.tsx";
import { useLineComment } from "#rich-text/diff/line-comment.tsx";
import { Disclosure, DisclosureChevron, DisclosurePanel, DisclosureTrigger } from "#ui/disclosure.tsx";
import { Icon } from "#ui/icon.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { fileIconFor } from "../file-kinds.ts";
import { toWorkspaceRelative } from "../workspace-path.ts";
import { useFileViewerStore } from "./file-viewer-store.ts";
import type { EditedFileDiff } from "./viewer-target.ts";

/** Changed files with their changes; of several, one is open at first. */
export function FileDiffPanel({ files, selectedPath }: { files: EditedFileDiff[]; selectedPath?: string }) {
  // A path that is missing or not in the list falls back to the first file. An empty list leaves
  // this undefined and draws nothing.
  const selected = files.find(({ path }) => path === selectedPath) ?? files[0];
  return files.map((file) => <ChangedFile key={file.path} file={file} openAtFirst={file === selected} />);
}

/**
 * A file without diffs keeps its row but can't be unfolded. Its chevron turns invisible instead of
 * going away, so the names still line up.
 */
function ChangedFile({ file, openAtFirst }: { file: EditedFileDiff; openAtFirst: boolean }) {
  const onLineComment = useLineComment();
  const { path, name, additions, deletions, diffs } = file;
  const root = useFileViewerStore((state) => state.workspaceRoot);
  // Takes off the name and the slash before it: "src/a/b.ts" with the name "b.ts" loses five
  // letters and leaves "src/a". For "b.ts" right in the root the cut is longer than the text,
  // which leaves an empty string. The name has to be the last part of the path.
  const folder = toWorkspaceRelative(path, root).slice(0, -name.length - 1);
  return (
    <Disclosure defaultOpen={openAtFirst && diffs.length > 0} disabled={diffs.length === 0}>
      <DisclosureTrigger
        title={path}
        className="hover-fade -outline-offset-2 sticky top-0 z-1 flex h-9 w-full items-center gap-2 bg-background px-3 enabled:hover:bg-muted"
      >
        <DisclosureChevron className={diffs.length === 0 ? "invisible" : "text-muted-foreground"} />
        <Icon of={fileIconFor(path)} size={14} className="text-muted-foreground" />
        <span className="shrink-0 font-medium">{name}</span>
        <TruncatedText className="flex-1 text-muted-foreground text-xs">{folder}</TruncatedText>
        <DiffStat additions={additions} deletions={deletions} />
      </DisclosureTrigger>
      <DisclosurePanel className="flex flex-col gap-2 px-3 pb-3">
        {diffs.map((diff, index) => (
          <DiffCard
            // biome-ignore lint/suspicious/noArrayIndexKey: the changes of a file have no other name
            key={index}
            path={path}
            {...diff}
            // Git has left out already what is far from any change.
            contextLines={diff.firstOldLine === undefined ? undefined : Number.POSITIVE_INFINITY}
            bare
            whole
            onLineComment={onLineComment}
          />
        ))}
      </DisclosurePanel>
    </Disclosure>
  );
}
