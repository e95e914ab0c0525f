/*
 * Joins the plug-in definitions with the user's stored choices and the paths of their programs,
 * and tells which plug-ins are installed, enabled and active. Switching, installing, removing and
 * redetecting pass through changeEnvironment, so that agents learn of them in an orderly way. The
 * active ones are worked out from the store and the path map at each call, so there is no second
 * copy to keep in step. Sign-ins are noted by a helper that reports back when the state differs.
 */
import { PLUGIN_PROGRAMS, resolveBinary } from "#harness/plugin-programs.ts";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { HarnessPlugin, PluginHooks } from "#harness-contract/plugins.ts";
import type { PluginCapability, PluginEnabled, PluginInfo } from "#service-api/plugins.ts";
import type { ActivePlugin } from "../agents/agent-environment.ts";
import type { Log } from "../process/log.ts";
import { createAgentAssets, type Installation } from "./agent-assets.ts";
import { createSignIns } from "./sign-ins.ts";
import type { PluginStore } from "./store.ts";

export type Plugins = ReturnType<typeof createPlugins>;

export interface PluginsOptions {
  plugins: readonly HarnessPlugin<never>[];
  store: PluginStore;
  orvekDir: string;
  /** Where the host has found each plug-in's program. */
  binaries: Record<string, string | null>;
  /** Makes a change that agents at work hear of after their turn. */
  changeEnvironment(change: () => void | Promise<void>): Promise<unknown>;
  /** The list is another one, though no page has asked for that. */
  onChanged(id: string): void;
  log: Log;
}

/** The plug-ins as the user has them: which are there, which are on, and what they give to agents. */
export function createPlugins({
  plugins,
  store,
  orvekDir,
  binaries,
  changeEnvironment,
  onChanged,
  log,
}: PluginsOptions) {
  // Starts with what the host found, and redetect overwrites single entries. Paths are read
  // through binaryPath, by the sign-ins too, so a new path counts at once.
  const found = new Map(Object.entries(binaries));
  const binaryPath = (id: string) => found.get(id) ?? null;
  const assets = createAgentAssets(orvekDir, store, log);
  const signIns = createSignIns({
    orvekDir,
    store,
    binaryPath,
    log,
    onChanged(id) {
      onChanged(id);
      // Nothing is left to change here, as the store already holds the new sign-in. The empty
      // change makes agents' environment count as changed, because active() reports authorized.
      void changeEnvironment(() => {});
    },
  });

  function find(id: string): HarnessPlugin<never> {
    const plugin = plugins.find((one) => one.id === id);
    if (!plugin) throw new ServiceFailure(404, "There is no such plug-in.", { code: "plugin_unknown" });
    return plugin;
  }

  // A plug-in without an entry in PLUGIN_PROGRAMS needs no program and counts as installed.
  const isInstalled = ({ id }: { id: string }) => !PLUGIN_PROGRAMS[id] || binaryPath(id) !== null;

  // One that can't be toggled is on whatever the store says. Otherwise the stored choice beats the
  // default: a stored false with defaultEnabled true gives false, since ?? passes over undefined
  // and null alone.
  function isEnabled({ id, manage }: HarnessPlugin<never>, states = store.all()): boolean {
    return !manage?.togglable || (states[id]?.enabled ?? manage.defaultEnabled ?? false);
  }

  /** Those that agents get something from. */
  function active(): ActivePlugin[] {
    // One reading serves both the filter and the map, so they judge by the same state.
    const states = store.all();
    return plugins
      .filter((plugin) => isInstalled(plugin) && isEnabled(plugin, states))
      .map(({ id, buildEnv }) => {
        const program = binaryPath(id);
        const state = states[id];
        // buildEnv is asked only when a path is known; without one the plug-in gives no variables.
        return {
          id,
          program,
          assets: assets.isInstalled(id, state) ? (state?.assets?.installedAt ?? null) : null,
          authorized: state?.signIn?.authorized ?? false,
          variables: (program && buildEnv?.(program)) || {},
        };
      });
  }

  async function install(plugin: HarnessPlugin<never>): Promise<Installation> {
    // Started outside the change, so the work begins at once and the change merely waits for its
    // end.
    const installing = assets.install(plugin, binaryPath(plugin.id));
    await changeEnvironment(async () => void (await installing));
    return installing;
  }

  async function setEnabled(id: string, enabled: boolean): Promise<void> {
    // Refuses before anything is stored: 404 for an unknown id from find, 409 for one that is
    // always on.
    if (!find(id).manage?.togglable)
      throw new ServiceFailure(409, "This plug-in is always on.", { code: "plugin_always_on" });
    await changeEnvironment(() => store.change(id, { enabled }));
  }

  async function enable(id: string): Promise<PluginEnabled> {
    await setEnabled(id, true);
    const plugin = find(id);
    // bundleReady is left out when nothing had to be installed.
    if (!plugin.agentAssets || assets.isCurrent(id, plugin.agentAssets)) return { skipped: [] };
    const { ok, skipped } = await install(plugin);
    return { bundleReady: ok, skipped };
  }

  return {
    binaryPath,
    active,
    enable,
    disable: (id: string) => setEnabled(id, false),

    /** Answers at once, though a plug-in's program hangs. */
    list(): PluginInfo[] {
      const states = store.all();
      return plugins.flatMap((plugin) => {
        const { id, manage } = plugin;
        // Being left out of the list doesn't switch a plug-in off; active() doesn't look at this.
        if (!manage || manage.listed === false) return [];
        const { categoryKey, requiresAuth, togglable } = manage;
        return {
          id,
          categoryKey,
          installed: isInstalled(plugin),
          togglable,
          requiresAuth,
          ...signIns.read(plugin),
          enabled: isEnabled(plugin, states),
          capabilities: capabilitiesOf(plugin),
        };
      });
    },

    /** Looks again for the plug-in's program, which the user may have installed meanwhile. */
    async redetect(id: string): Promise<{ installed: boolean }> {
      const plugin = find(id);
      // A search without result is stored as well, so a program that has gone makes the plug-in
      // count as not installed.
      await changeEnvironment(() => void found.set(id, resolveBinary(id)));
      return { installed: isInstalled(plugin) };
    },

    bundleInstalled: (id: string) => assets.isInstalled(id, store.all()[id]),

    hooksOf: (id: string): PluginHooks => ({
      async onAuthorized() {
        // Noted before enabling, so the sign-in is kept even if enable rejects.
        signIns.observe(id, true);
        return enable(id);
      },
      onAuthObserved: async (authorized) => signIns.observe(id, authorized),
      installBundle: () => install(find(id)),
      removeBundle: async () => void (await changeEnvironment(() => assets.remove(id))),
      disableSelf: () => setEnabled(id, false),
    }),

    /** Puts in order what the last run has left, and brings the assets of those that are on up to date. */
    async refreshAssets(): Promise<void> {
      for (const plugin of plugins) {
        const { id, agentAssets } = plugin;
        if (!agentAssets) continue;
        await assets.repair(id);
        // Reads the store afresh for each plug-in, as the user may switch one while an earlier
        // install is awaited.
        const isWanted = isInstalled(plugin) && isEnabled(plugin);
        if (isWanted && !assets.isCurrent(id, agentAssets)) await install(plugin);
      }
    },
  };
}

function capabilitiesOf({
  id,
  agentAssets,
  toolMcp,
  buildMcp,
  modelProvider,
}: HarnessPlugin<never>): PluginCapability[] {
  // The Record type makes the compiler ask for an entry here when a capability is added.
  const has: Record<PluginCapability, boolean> = {
    cli: Boolean(PLUGIN_PROGRAMS[id]),
    skill: Boolean(agentAssets),
    specialist: Boolean(agentAssets?.specialists),
    mcp: Boolean(toolMcp ?? buildMcp),
    model: Boolean(modelProvider),
  };
  return (Object.keys(has) as (keyof typeof has)[]).filter((capability) => has[capability]);
}
