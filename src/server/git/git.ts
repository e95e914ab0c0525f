import { mkdtemp, realpath, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { GitBranch, GitCommitDetail, GitLogEntry, GitStatus, GitWorktree } from "#service-api/git.ts";
import {
  BRANCHES,
  COMMIT,
  LOG,
  PLAIN_DIFF,
  readBranches,
  readCommit,
  readLog,
  readStatus,
  readWorktrees,
  STATUS,
  WORKTREES,
} from "./answers.ts";
import { NothingThere, runGit } from "./git-command.ts";

export type Git = ReturnType<typeof createGit>;

/** Hooks run meanwhile, and much may have to be sent. */
const CHANGE = { limitMs: 120_000, isChange: true };

/**
 * The git repositories of the user's projects and conversations. To look at a folder without one is no mistake: there is
 * just nothing to see.
 */
export function createGit(isKnownFolder: (path: string) => boolean) {
  /** Changes run what a repository's own settings name, so git is let into no folder that the user hasn't brought here. */
  async function enter(folder: string): Promise<string> {
    if (!(await stat(folder).catch(() => undefined))?.isDirectory()) {
      throw new ServiceFailure(404, `The folder ${folder} no longer exists.`, {
        code: "folder_gone",
        values: { path: folder },
      });
    }
    if (isKnownFolder(folder) || (await isKnownWorktree(folder))) return folder;
    throw new ServiceFailure(403, `No project and no conversation works in the folder ${folder}.`, {
      code: "folder_unknown",
      values: { path: folder },
    });
  }

  async function isKnownWorktree(folder: string): Promise<boolean> {
    const path = await realpath(folder);
    const kin = await worktreesOf(folder).catch(() => []);
    // A folder can call itself a part of any repository, so the known one is asked too.
    for (const known of kin.filter((one) => isKnownFolder(one.path))) {
      if ((await worktreesOf(known.path)).some((one) => one.path === path)) return true;
    }
    return false;
  }

  async function look<T>(folder: string, read: (folder: string) => Promise<T>, nothing: T): Promise<T> {
    try {
      return await read(await enter(folder));
    } catch (error) {
      if (error instanceof NothingThere) return nothing;
      throw error;
    }
  }

  async function worktree(folder: string, path: string): Promise<GitWorktree> {
    const found = (await worktreesOf(await enter(folder))).find((one) => one.path === path);
    if (!found)
      throw new ServiceFailure(404, `${path} is no worktree of this repository.`, {
        code: "git_no_worktree",
        values: { path },
      });
    return found;
  }

  return {
    status: (folder: string) => look<GitStatus>(folder, statusOf, { isRepository: false }),
    branches: (folder: string) => look(folder, branchesOf, []),
    worktrees: (folder: string) => look(folder, worktreesOf, []),

    log: (folder: string, limit: number) =>
      look<GitLogEntry[]>(
        folder,
        async () => readLog(await runGit(folder, [...LOG, `--max-count=${limit}`])),
        [],
      ),

    async commitDetail(folder: string, sha: string): Promise<GitCommitDetail> {
      return readCommit(await runGit(await enter(folder), [...COMMIT, sha, "--"]));
    },

    /** The path is the one that the status names. */
    async diff(folder: string, path: string, isStaged: boolean): Promise<string> {
      const root = await rootOf(await enter(folder));
      if (isStaged) return runGit(root, ["diff", "--cached", ...PLAIN_DIFF, "--", path]);
      const isNew = await runGit(root, ["ls-files", "--others", "--exclude-standard", "--", path]);
      return isNew ? diffOfNew(root, path) : runGit(root, ["diff", ...PLAIN_DIFF, "--", path]);
    },

    async checkout(folder: string, branch: string): Promise<void> {
      const { name, remote, exists } = await localBranch(await enter(folder), branch);
      if (!exists && !remote)
        throw new ServiceFailure(404, `There is no branch "${branch}".`, {
          code: "git_no_branch",
          values: { branch },
        });
      const start = remote ? ["--create", name, "--track", remote] : [name];
      await runGit(folder, ["switch", ...start], CHANGE);
    },

    /** Without paths it takes what is staged or, when nothing is, every change. */
    async commit(folder: string, message: string, paths: string[] | undefined): Promise<void> {
      const root = await rootOf(await enter(folder));
      const { files } = await statusOf(root);
      // Git refuses to commit conflicts, but only as long as nobody has added them.
      const takesAll = files.every((file) => !file.staged && file.status !== "U");
      if (paths || takesAll) await runGit(root, ["add", "--all", "--", ...(paths ?? ["."])], CHANGE);
      await runGit(root, ["commit", `--message=${message}`, "--", ...(paths ?? [])], CHANGE);
    },

    /** A new branch gets a counterpart of the same name. */
    async push(folder: string): Promise<void> {
      await runGit(await enter(folder), ["-c", "push.autoSetupRemote=true", "push"], CHANGE);
    },

    /** Checks the branch out beside the repository; one that doesn't exist yet begins at the present commit. */
    async deriveWorktree(folder: string, branch: string): Promise<GitWorktree> {
      const { name, remote, exists } = await localBranch(await enter(folder), branch);
      const [main] = await worktreesOf(folder);
      const path = join(`${main?.path ?? folder}.worktrees`, name.replaceAll("/", "-"));
      const start = exists ? [path, name] : ["-b", name, path, ...(remote ? [remote] : [])];
      await runGit(folder, ["worktree", "add", ...start], CHANGE);
      return worktree(folder, path);
    },

    async openWorktree(folder: string, path: string): Promise<GitWorktree> {
      const found = await worktree(folder, path);
      if (await stat(path).catch(() => undefined)) return found;
      throw new ServiceFailure(404, `The folder ${path} no longer exists.`, {
        code: "folder_gone",
        values: { path },
      });
    },

    async removeWorktree(folder: string, path: string, force: boolean): Promise<void> {
      await worktree(folder, path);
      await runGit(folder, ["worktree", "remove", ...(force ? ["--force"] : []), path], CHANGE);
    },
  };
}

async function statusOf(folder: string) {
  return readStatus(await runGit(folder, STATUS));
}

async function branchesOf(folder: string): Promise<GitBranch[]> {
  return readBranches(await runGit(folder, BRANCHES));
}

async function worktreesOf(folder: string): Promise<GitWorktree[]> {
  return readWorktrees(await runGit(folder, WORKTREES));
}

async function rootOf(folder: string): Promise<string> {
  return (await runGit(folder, ["rev-parse", "--show-toplevel"])).replace(/\n$/, "");
}

/** The branch to work on when this one is chosen: a remote branch can only be followed by one of the user's own. */
async function localBranch(
  folder: string,
  branch: string,
): Promise<{ name: string; exists: boolean; remote?: string }> {
  const branches = await branchesOf(folder);
  const hasOwn = (name: string) => branches.some((one) => !one.isRemote && one.name === name);
  const isRemote = !hasOwn(branch) && branches.some(({ name }) => name === branch);
  const name = isRemote ? branch.slice(branch.indexOf("/") + 1) : branch;
  const exists = hasOwn(name);
  return { name, exists, ...(isRemote && !exists && { remote: branch }) };
}

/** Git compares only files that it knows, so it is told of these in an index of their own. */
async function diffOfNew(root: string, path: string): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), "git-index-"));
  const options = { indexFile: join(folder, "index") };
  try {
    await runGit(root, ["add", "--intent-to-add", "--", path], options);
    return await runGit(root, ["diff", ...PLAIN_DIFF, "--", path], options);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
