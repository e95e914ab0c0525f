import { existsSync, realpathSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, isAbsolute, join, relative } from "node:path";
import type { AgentHarness } from "#harness-contract/agents.ts";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { FolderTrustStore } from "./store.ts";

export type FolderTrust = ReturnType<typeof createFolderTrust>;

export interface FolderTrustOptions {
  harnesses: Pick<AgentHarness, "id" | "folderSettings">[];
  store: FolderTrustStore;
}

/**
 * A project that somebody has downloaded may bring settings that start programs as soon as an agent opens it. No agent is
 * started there before the user has said, once and for all agents, that he trusts it.
 */
export function createFolderTrust({ harnesses, store }: FolderTrustOptions) {
  const places = harnesses.flatMap(({ folderSettings }) => folderSettings?.places ?? []);

  /** What the user has to be asked about: settings in the folder or above it, where agents look too. */
  function unapproved(folder: string): string[] {
    const real = realPath(folder);
    if (store.read().some((trusted) => isInside(real, trusted))) return [];
    // Some agents go by the folder's name, others by where it really lies.
    const home = homedir();
    const above = [...foldersFrom(folder, home), ...foldersFrom(real, realPath(home))];
    const found = above.flatMap((each) => places.map((place) => join(each, place))).filter(existsSync);
    return [...new Set(found.map(realPath))];
  }

  return {
    unapproved,

    trust: (folder: string) => store.add(realPath(folder)),

    /** Fails where the user has to be asked first. */
    require(folder: string): void {
      if (unapproved(folder).length === 0) return;
      throw new ServiceFailure(
        403,
        `The settings in ${folder} can start programs. Send the message again to say whether you trust it.`,
        { code: "folder_not_trusted", values: { path: folder } },
      );
    },

    /** Some agents write it into the folder's settings. The user need not be asked about what he has just said himself. */
    notePermissionForGood(agentId: string | undefined, folder: string): void {
      const agent = harnesses.find(({ id }) => id === agentId);
      if (agent?.folderSettings?.keepsPermissions) store.add(realPath(folder));
    },
  };
}

/** The user's home and what is above it are left out: only he himself puts settings there. */
function foldersFrom(folder: string, home: string): string[] {
  const parent = dirname(folder);
  return folder === home || folder === parent ? [] : [folder, ...foldersFrom(parent, home)];
}

function isInside(folder: string, outer: string): boolean {
  const way = relative(outer, folder);
  return way !== ".." && !way.startsWith("../") && !isAbsolute(way);
}

function realPath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return path;
  }
}
