import { join } from "node:path";
import type { AgentDescriptor, AgentHarness } from "#harness-contract/agents.ts";
import type { SettingsFile } from "#service-api/folder-settings.ts";
import { describeFile, findSettingsFiles, realPath } from "./settings-files.ts";
import type { FolderSettingsStore } from "./store.ts";

export type FolderSettings = ReturnType<typeof createFolderSettings>;

export interface FolderSettingsOptions {
  harnesses: Pick<AgentHarness, "id" | "folderSettings">[];
  store: FolderSettingsStore;
  /** Makes a change that agents at work hear of after their turn. */
  changeEnvironment(change: () => void): Promise<unknown>;
}

/**
 * A project that somebody has downloaded may bring settings that start programs as soon as an agent opens it. Agents work
 * without these until the user allows them, and again when they have changed.
 */
export function createFolderSettings({ harnesses, store, changeEnvironment }: FolderSettingsOptions) {
  /** Files that agents are writing for their user right now. */
  const beingWritten = new Set<string>();

  const partOf = (agentId: string) => harnesses.find(({ id }) => id === agentId)?.folderSettings;

  function withheld(agentId: string, folder: string): SettingsFile[] {
    const files = findSettingsFiles(folder, partOf(agentId)?.places ?? []);
    if (files.length === 0) return [];
    const allowed = store.read();
    return files.filter(({ path, digest }) => allowed[path] !== digest && !beingWritten.has(path));
  }

  return {
    /** What the agent has to do without in this folder. */
    withheld,

    /** The agent as it may be started for this folder. */
    agentIn(agent: AgentDescriptor, folder: string | undefined): AgentDescriptor {
      const isHarmless = !folder || withheld(agent.id, folder).length === 0;
      return isHarmless ? agent : (partOf(agent.id)?.without(agent) ?? agent);
    },

    /** As the user has seen them: what has changed since stays withheld. */
    async allow(files: SettingsFile[]): Promise<void> {
      await changeEnvironment(() => store.add(files));
    },

    /**
     * The user permits something for good, which some agents write into the folder's settings. He need not be asked about
     * that file then. Returns what to call when it is written.
     */
    expectPermission(agentId: string, folder: string): () => void {
      const place = partOf(agentId)?.permissionsFile;
      if (!place || withheld(agentId, folder).length > 0) return () => {};
      const path = join(realPath(folder), place);
      beingWritten.add(path);
      return () => {
        beingWritten.delete(path);
        const file = describeFile(path);
        if (file) store.add([file]);
      };
    },
  };
}
