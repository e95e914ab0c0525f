/*
 * Shows git changes in a viewer tab, either one whole commit or the diff of a single path. Both
 * tabs query the service, turn the unified diff text into per-file records and hand these to the
 * same diff panel. A failed query gives a notice, and a query without data yet renders nothing.
 */
import { FileX } from "lucide-react";
import { type ReactNode, useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useGitCommitDetail, useGitFileDiff } from "#service-client/queries/git.ts";
import { EmptyState } from "#ui/empty-state.tsx";
import { FileDiffPanel } from "./file-diff-panel.tsx";
import { shortSha } from "./short-sha.ts";
import { parseUnifiedDiff } from "./unified-diff.ts";

export function CommitTab({ cwd, sha }: { cwd: string; sha: string }) {
  const { t } = useTranslation("agent");
  const { data: commit, isError } = useGitCommitDetail(cwd, sha);
  // Runs before the early returns because React needs the same hooks in the same order on every
  // render; until the commit arrives it parses an empty text into no files.
  const files = useMemo(() => parseUnifiedDiff(commit?.diff ?? ""), [commit?.diff]);
  if (isError) return <Notice title={t("git.loadFailed")} />;
  if (!commit) return null;
  // "Fix\n\nWhy" gives the subject "Fix" and the body "Why"; an empty message gives an empty
  // subject, hence the fallback heading below.
  const [subject, ...rest] = commit.message.trim().split("\n");
  const body = rest.join("\n").trim();
  return (
    <GitFrame>
      <header className="border-b px-4 py-3">
        <h2 className="break-words font-medium">{subject || t("git.commitDetailTitle")}</h2>
        {body && <p className="mt-1 whitespace-pre-wrap break-words">{body}</p>}
        <p className="mt-1 text-muted-foreground text-xs">
          {commit.authorName} · {commit.authorEmail}{" "}
          <code className="ml-1 font-mono">{shortSha(commit.sha)}</code>
        </p>
      </header>
      {files.length > 0 ? <FileDiffPanel files={files} /> : <Notice title={t("git.commitNoFiles")} />}
    </GitFrame>
  );
}

export function GitDiffTab({ cwd, path, staged }: { cwd: string; path: string; staged: boolean }) {
  const { t } = useTranslation("agent");
  const { data, isError } = useGitFileDiff(cwd, path, staged);
  const diff = data?.diff ?? "";
  const files = useMemo(() => parseUnifiedDiff(diff), [diff]);
  if (isError) return <Notice title={t("git.loadFailed")} />;
  if (!data) return null;
  if (!diff.trim()) return <Notice title={t("git.commitNoFiles")} />;
  // Also true for an empty list, so text in which the parser finds no file ends here too.
  if (files.every(({ diffs }) => diffs.length === 0)) return <Notice title={t("git.cannotPreview")} />;
  return (
    <GitFrame>
      <FileDiffPanel files={files} />
    </GitFrame>
  );
}

function GitFrame({ children }: { children: ReactNode }) {
  return <div className="min-h-0 flex-1 overflow-y-auto">{children}</div>;
}

function Notice({ title }: { title: string }) {
  return <EmptyState icon={FileX} title={title} className="m-auto" />;
}
