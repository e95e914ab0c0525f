/**
 * Skills and specialists that come with plug-ins. They are prepared aside and put in place in one step, since agents read
 * them from there at any time.
 */
import { existsSync } from "node:fs";
import { mkdir, readdir, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { orvekPaths } from "#harness/data-folder.ts";
import type { AgentAssetsPart, HarnessPlugin } from "#harness-contract/plugins.ts";
import type { SkippedSkill } from "#service-api/plugins.ts";
import type { Log } from "../process/log.ts";
import type { PluginState, PluginStore } from "./store.ts";

export type AgentAssets = ReturnType<typeof createAgentAssets>;

export interface Installation {
  ok: boolean;
  skipped: SkippedSkill[];
}

export function createAgentAssets(orvekDir: string, store: PluginStore, log: Log) {
  const { skillsDir, ...paths } = orvekPaths(orvekDir);
  const working = new Map<string, Promise<unknown>>();

  /** Two installations of one plug-in would write into the same folders. */
  function oneAtATime<T>(id: string, work: () => Promise<T>): Promise<T> {
    const turn = (working.get(id) ?? Promise.resolve()).then(work, work);
    working.set(id, turn);
    return turn;
  }

  const isInstalled = (id: string, { assets }: PluginState = {}) =>
    assets !== undefined && existsSync(paths.pluginRoot(id));
  const wanted = ({ fingerprint, activeVariant }: AgentAssetsPart) => ({
    fingerprint: fingerprint?.(orvekDir) ?? null,
    variant: activeVariant?.(orvekDir) ?? null,
  });

  async function putInPlace(id: string, staging: string): Promise<void> {
    const root = paths.pluginRoot(id);
    const previous = paths.pluginPreviousRoot(id);
    await rm(previous, { recursive: true, force: true });
    if (existsSync(root)) await rename(root, previous);
    try {
      await rename(staging, root);
    } catch (error) {
      if (existsSync(previous)) await rename(previous, root);
      throw error;
    }
    await rm(previous, { recursive: true, force: true });
  }

  /** The user's own skills win. */
  async function leaveOutTakenNames(staging: string): Promise<SkippedSkill[]> {
    const names = await readdir(join(staging, "skills")).catch(() => []);
    const taken = names.filter((name) => existsSync(join(skillsDir, name)));
    for (const name of taken) await rm(join(staging, "skills", name), { recursive: true });
    return taken.map((name) => ({ name }));
  }

  return {
    isInstalled,

    isCurrent(id: string, part: AgentAssetsPart): boolean {
      const state = store.all()[id];
      const { fingerprint, variant } = wanted(part);
      return (
        isInstalled(id, state) &&
        state?.assets?.fingerprint === fingerprint &&
        state.assets.variant === variant
      );
    },

    /** What was there stays when the new can't be had. */
    install: ({ id, agentAssets }: HarnessPlugin<never>, binaryPath: string | null) =>
      oneAtATime(id, async (): Promise<Installation> => {
        if (!agentAssets) return { ok: true, skipped: [] };
        const staging = paths.pluginStagingRoot(id);
        try {
          await rm(staging, { recursive: true, force: true });
          await mkdir(staging, { recursive: true });
          const version = wanted(agentAssets);
          const { variant } = version;
          const result = await agentAssets.install({ binaryPath, bundleRoot: staging, orvekDir, variant });
          if (result.failed.length > 0 || result.written.length === 0) {
            log.warn({ plugin: id, failed: result.failed }, "plugin.assetsNotInstalled");
            return { ok: false, skipped: [] };
          }
          const skipped = [...result.skipped, ...(await leaveOutTakenNames(staging))];
          await putInPlace(id, staging);
          store.change(id, { assets: { ...version, installedAt: Date.now() } });
          return { ok: true, skipped };
        } catch (error) {
          log.error({ plugin: id, error }, "plugin.assetsNotInstalled");
          return { ok: false, skipped: [] };
        } finally {
          await rm(staging, { recursive: true, force: true });
        }
      }),

    remove: (id: string) =>
      oneAtATime(id, async () => {
        await rm(paths.pluginRoot(id), { recursive: true, force: true });
        store.change(id, { assets: undefined });
      }),

    /** The program may have died between two steps. */
    async repair(id: string): Promise<void> {
      const previous = paths.pluginPreviousRoot(id);
      if (existsSync(previous) && !existsSync(paths.pluginRoot(id)))
        await rename(previous, paths.pluginRoot(id));
      for (const left of [previous, paths.pluginStagingRoot(id)])
        await rm(left, { recursive: true, force: true });
    },
  };
}
