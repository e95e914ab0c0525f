/** What the pages see of a folder's git repository. Every request names the folder as `cwd`. */

export interface GitStatus {
  isRepository: boolean;
  /** Absent while the repository stands on no branch. */
  branch?: string;
  ahead?: number;
  behind?: number;
  files?: GitFileStatus[];
}

export interface GitFileStatus {
  /** From the repository's root; a new folder ends with "/". */
  path: string;
  /** As git shortens it: M(odified), A(dded), D(eleted), R(enamed), U(nmerged) or ? for new ones. */
  status: string;
  staged: boolean;
}

export interface GitBranch {
  name: string;
  isRemote: boolean;
  upstream?: string;
  /** The folder in which the branch is checked out. */
  worktreePath?: string;
}

export interface GitLogEntry {
  sha: string;
  /** Its first line. */
  message: string;
  authorName: string;
  authorEmail: string;
  /** Milliseconds since 1970. */
  date: number;
}

export interface GitCommitDetail {
  sha: string;
  message: string;
  authorName: string;
  authorEmail: string;
  diff: string;
}

export interface GitWorktree {
  path: string;
  branch?: string;
}
