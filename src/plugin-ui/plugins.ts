/*
 * Reads the list of plug-ins from the service, hides those the policies hide, and switches them on
 * and off. The list lives in the query cache under one key, which the switches share, so a
 * switched plug-in shows wherever the list is used. Failures end here as toasts, and callers get a
 * boolean.
 */
import { useQuery } from "@tanstack/react-query";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import type { PluginEnabled, PluginInfo } from "#service-api/plugins.ts";
import { useAppConfig } from "#service-client/app-config.tsx";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { usePluginClient } from "#service-client/client-context.ts";
import { useSwitches } from "#service-client/queries/switches.ts";
import { toast } from "#ui/toast.tsx";
import { useTellSkipped } from "./skipped-skills.ts";

export const pluginsQueryKey = ["plugins"] as const;

export type PluginStatus = "not-installed" | "built-in" | "needs-auth" | "ready";

/**
 * The order counts: a plug-in that isn't installed is "not-installed" even if it also can't be
 * toggled. One that requires auth and is configured but not authorized is "needs-auth".
 */
export function pluginStatusOf(plugin: PluginInfo): PluginStatus {
  if (!plugin.installed) return "not-installed";
  if (!plugin.togglable) return "built-in";
  return plugin.requiresAuth && !(plugin.configured && plugin.authorized) ? "needs-auth" : "ready";
}

type PluginList = { plugins: PluginInfo[] };

/**
 * One shared object, so the list keeps its identity between renders until data arrives.
 */
const NONE: PluginList = { plugins: [] };

/** The plug-ins that the user may see, and their switches. */
export function usePlugins() {
  const client = usePluginClient();
  const { t } = useTranslation("agent");
  const { pluginPolicies = {} } = useAppConfig();
  const tellSkipped = useTellSkipped();
  const query = useQuery({ queryKey: pluginsQueryKey, queryFn: client.listPlugins });
  const { data = NONE } = query;

  const switchPlugin = useSwitches<PluginList, PluginEnabled>({
    queryKey: pluginsQueryKey,
    // Builds new objects and leaves the cached list untouched.
    withSwitched: (list, id, enabled) => ({
      plugins: list.plugins.map((plugin) => (plugin.id === id ? { ...plugin, enabled } : plugin)),
    }),
    // Switching off skips no skills, so it answers with an empty list, in the shape that
    // setPluginEnabled takes apart.
    async change(id, enabled) {
      if (enabled) return client.enablePlugin(id);
      await client.disablePlugin(id);
      return { skipped: [] };
    },
  });

  async function setPluginEnabled(id: string, enabled: boolean): Promise<boolean> {
    try {
      const { bundleReady, skipped } = await switchPlugin(id, enabled);
      // Only an explicit false warns; the answer for switching off has no such field. The plug-in
      // still counts as switched, hence true below.
      if (bundleReady === false) toast.warning(t("plugin.error.bundleInstallFailed"));
      tellSkipped(skipped);
      return true;
    } catch (error) {
      toast.error(getErrorMessage(error));
      return false;
    }
  }

  const plugins = useMemo(
    () => data.plugins.filter(({ id }) => !pluginPolicies[id]?.hidden),
    [data, pluginPolicies],
  );
  return {
    plugins,
    query,
    /** Answers whether it has worked. What went wrong has been told. */
    setPluginEnabled,
  };
}

/** Whether a plug-in can do something for the user now. */
export function usePluginAvailability() {
  const { plugins, query } = usePlugins();
  return {
    isLoading: query.isLoading,
    // False for each id while the list loads, and for hidden plug-ins, which were filtered out
    // before.
    isAvailable: (id: string) =>
      plugins.some((plugin) => plugin.id === id && plugin.installed && plugin.enabled),
  };
}
