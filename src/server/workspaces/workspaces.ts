/*
 * Creates, changes, lists and removes projects, and sees to it that no two of them use the same
 * folder. A given path is expanded, checked on disk and resolved to its real path, by which the
 * store is asked for another owner. Only then is anything written. Failures that the user can
 * cause leave here as `ServiceFailure` with a code and values.
 */
import { randomUUID } from "node:crypto";
import { existsSync, realpathSync, statSync } from "node:fs";
import { access } from "node:fs/promises";
import { homedir } from "node:os";
import { isAbsolute, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { Workspace } from "#service-api/conversations.ts";
import type { WorkspaceStore } from "./store.ts";

export type Workspaces = ReturnType<typeof createWorkspaces>;

export interface WorkspacesOptions {
  store: WorkspaceStore;
  /** Ends and removes every conversation of the project, which is deleted afterwards. */
  removeConversations(workspace: Workspace): Promise<void>;
}

/** The user's projects: each is a folder with a name. */
export function createWorkspaces({ store, removeConversations }: WorkspacesOptions) {
  function existing(id: string): Workspace {
    const workspace = store.find(id);
    if (!workspace) throw new ServiceFailure(404, "This project no longer exists.", { code: "project_gone" });
    return workspace;
  }

  /** The path stays as it was given, since pages compare it letter by letter. */
  function freeFolder(given: string, ownId?: string): { path: string; realPath: string } {
    const path = expandHome(given.trim());
    const realPath = realFolder(path);
    const owner = store.findByRealPath(realPath);
    // Without `ownId` every owner is a conflict. With it, a project may take another spelling of
    // its own folder, such as a link that leads there.
    if (owner && owner.id !== ownId) {
      throw new ServiceFailure(409, `The project "${owner.name}" already uses this folder.`, {
        code: "duplicate_workspace_path",
        values: { name: owner.name },
      });
    }
    return { path, realPath };
  }

  return {
    list: (): Promise<Workspace[]> =>
      Promise.all(
        store.all().map(async (workspace) => {
          // The mark is worked out anew for each listing and is not stored.
          return (await isMissing(workspace.path)) ? { ...workspace, isMissing: true } : workspace;
        }),
      ),

    findByFolder: (path: string): Workspace | undefined =>
      existsSync(path) ? store.findByRealPath(realpathSync(path)) : undefined,

    create({ name, path }: { name: string; path: string }): Workspace {
      const folder = freeFolder(path);
      const workspace = { id: randomUUID(), name, path: folder.path };
      store.insert({ ...workspace, realPath: folder.realPath, createdAt: Date.now() });
      return workspace;
    },

    update(id: string, { name, path }: { name?: string | undefined; path?: string | undefined }): Workspace {
      const { path: present } = existing(id);
      // An unchanged path skips the folder check, so a project whose folder has gone can still be
      // renamed.
      if (path !== undefined && path !== present) {
        const folder = freeFolder(path, id);
        store.move(id, folder.path, folder.realPath);
      }
      if (name !== undefined) store.rename(id, name);
      return existing(id);
    },

    async remove(id: string): Promise<void> {
      // The conversations go first: if that fails, the project stays and its removal can be tried
      // again.
      await removeConversations(existing(id));
      store.remove(id);
    },
  };
}

const DISK_ANSWER_LIMIT_MS = 300;

/** A network's folder may take for ever to answer; it counts as being there. */
function isMissing(path: string): Promise<boolean> {
  // Only ENOENT counts as missing; a folder that exists but refuses access does not.
  const answer = access(path).then(
    () => false,
    ({ code }: NodeJS.ErrnoException) => code === "ENOENT",
  );
  // Whichever settles first wins, so a silent disk yields false after 300 ms. With `ref: false`
  // the timer doesn't keep the process alive.
  return Promise.race([answer, pause(DISK_ANSWER_LIMIT_MS, false, { ref: false })]);
}

function expandHome(path: string): string {
  // "~/code" loses its "~" and is joined to the home folder; "~name/code" stays as it is and then
  // fails as no full path.
  return path === "~" || path.startsWith("~/") ? join(homedir(), path.slice(1)) : path;
}

function realFolder(path: string): string {
  if (!isAbsolute(path))
    throw new ServiceFailure(400, `"${path}" is no full path of a folder.`, {
      code: "path_not_full",
      values: { path },
    });
  try {
    // A path that exists but is no folder falls through to the last throw, outside the `try`, and
    // so keeps its own code.
    if (statSync(path).isDirectory()) return realpathSync(path);
  } catch (cause) {
    throw new ServiceFailure(400, `The folder ${path} can't be opened.`, {
      code: "folder_closed",
      values: { path },
      cause,
    });
  }
  throw new ServiceFailure(400, `${path} is no folder.`, { code: "no_folder", values: { path } });
}
