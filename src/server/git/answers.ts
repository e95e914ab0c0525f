/** What git prints, as records. Each format stands beside the function that reads it. */
import type {
  GitBranch,
  GitCommitDetail,
  GitFileStatus,
  GitLogEntry,
  GitStatus,
  GitWorktree,
} from "#service-api/git.ts";

const NO_VALUE = ".";
const SYMBOLIC = 1;

/** A submodule is a repository with settings of its own: only the commit that it is at counts here. */
const OTHERS_UNOPENED = "--ignore-submodules=dirty";

export const STATUS = ["status", "--porcelain=v2", "--branch", "-z", OTHERS_UNOPENED];

export function readStatus(text: string): GitStatus & { files: GitFileStatus[] } {
  const status: GitStatus & { files: GitFileStatus[] } = { isRepository: true, files: [] };
  const entries = text.split("\0");
  for (let entry = entries.shift(); entry; entry = entries.shift()) {
    const [kind, ...fields] = entry.split(" ");
    if (kind === "#") readBranchLine(status, fields);
    else if (kind === "?") status.files.push({ path: entry.slice(2), status: "?", staged: false });
    else {
      const path = fields.slice(FIELDS_BEFORE_PATH[kind ?? ""]).join(" ");
      status.files.push(...readChange(kind, fields[0] ?? "", path));
      // The old name follows as an entry of its own.
      if (kind === RENAMED) entries.shift();
    }
  }
  return status;
}

const RENAMED = "2";
const CONFLICT = "u";
const FIELDS_BEFORE_PATH: Record<string, number> = { 1: 7, [RENAMED]: 8, [CONFLICT]: 9 };

function readBranchLine(status: GitStatus, [name, ...values]: string[]): void {
  if (name === "branch.head" && values[0] !== "(detached)") status.branch = values.join(" ");
  if (name === "branch.ab") {
    status.ahead = Math.abs(Number(values[0]));
    status.behind = Math.abs(Number(values[1]));
  }
}

function readChange(
  kind: string | undefined,
  [index, folder]: string | string[],
  path: string,
): GitFileStatus[] {
  if (kind === CONFLICT) return [{ path, status: "U", staged: false }];
  return [
    ...(index && index !== NO_VALUE ? [{ path, status: index, staged: true }] : []),
    ...(folder && folder !== NO_VALUE ? [{ path, status: folder, staged: false }] : []),
  ];
}

export const BRANCHES = [
  "for-each-ref",
  "--format=%(refname)%00%(symref)%00%(upstream:short)%00%(worktreepath)",
  "refs/heads",
  "refs/remotes",
];

export function readBranches(text: string): GitBranch[] {
  return (
    lines(text)
      .map((line) => line.split("\0"))
      // A remote's HEAD is only another name of one of its branches.
      .filter((fields) => !fields[SYMBOLIC])
      .map(([ref = "", , upstream, worktreePath]) => ({
        name: ref.replace(/^refs\/(heads|remotes)\//, ""),
        isRemote: ref.startsWith("refs/remotes/"),
        ...(upstream && { upstream }),
        ...(worktreePath && { worktreePath }),
      }))
  );
}

export const LOG = ["log", "--no-show-signature", "--format=%H%x00%an%x00%ae%x00%at%x00%s"];

export function readLog(text: string): GitLogEntry[] {
  return lines(text).map((line) => {
    const [sha = "", authorName = "", authorEmail = "", seconds, message = ""] = line.split("\0");
    return { sha, message, authorName, authorEmail, date: Number(seconds) * 1000 };
  });
}

/** Whatever the user has set for his own eyes, pages read only this form. */
export const PLAIN_DIFF = [
  "--no-color",
  "--no-ext-diff",
  "--no-textconv",
  "--src-prefix=a/",
  "--dst-prefix=b/",
  OTHERS_UNOPENED,
];

/** A merge is shown as what it has brought to the branch that it was made on. */
export const COMMIT = [
  "log",
  "--max-count=1",
  "--no-show-signature",
  "--format=%H%x00%an%x00%ae%x00%B%x00",
  "--patch",
  "-m",
  "--first-parent",
  ...PLAIN_DIFF,
];

export function readCommit(text: string): GitCommitDetail {
  const [sha = "", authorName = "", authorEmail = "", message = "", ...diff] = text.split("\0");
  return { sha, message: message.trim(), authorName, authorEmail, diff: diff.join("\0").trimStart() };
}

export const WORKTREES = ["worktree", "list", "--porcelain"];

export function readWorktrees(text: string): GitWorktree[] {
  return text
    .split("\n\n")
    .map(lines)
    .filter((fields) => fields.length > 0 && !fields.includes("bare"))
    .map((fields) => {
      const field = (name: string) =>
        fields.find((one) => one.startsWith(`${name} `))?.slice(name.length + 1);
      const branch = field("branch")?.replace("refs/heads/", "");
      return { path: field("worktree") ?? "", ...(branch && { branch }) };
    });
}

function lines(text: string): string[] {
  return text.split("\n").filter(Boolean);
}
