import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import type { PluginEnabled, PluginInfo } from "#service-api/plugins.ts";
import { useAppConfig } from "#service-client/app-config.tsx";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { usePluginClient } from "#service-client/client-context.ts";
import { toast } from "#ui/toast.tsx";
import { useTellSkipped } from "./skipped-skills.ts";

export const pluginsQueryKey = ["plugins"] as const;

export type PluginStatus = "not-installed" | "built-in" | "needs-auth" | "ready";

export function pluginStatusOf(plugin: PluginInfo): PluginStatus {
  if (!plugin.installed) return "not-installed";
  if (!plugin.togglable) return "built-in";
  return plugin.requiresAuth && !(plugin.configured && plugin.authorized) ? "needs-auth" : "ready";
}

type PluginList = { plugins: PluginInfo[] };

const NONE: PluginList = { plugins: [] };
const SWITCH_KEY = [...pluginsQueryKey, "switch"];

/** The plug-ins that the user may see, and their switches. These show at once what the user wants, then what is true. */
export function usePlugins() {
  const client = usePluginClient();
  const queryClient = useQueryClient();
  const { t } = useTranslation("agent");
  const { pluginPolicies = {} } = useAppConfig();
  const tellSkipped = useTellSkipped();
  const { data = NONE, isLoading } = useQuery({ queryKey: pluginsQueryKey, queryFn: client.listPlugins });

  const show = (id: string, enabled: boolean) =>
    queryClient.setQueryData<PluginList>(
      pluginsQueryKey,
      (list) =>
        list && {
          plugins: list.plugins.map((plugin) => (plugin.id === id ? { ...plugin, enabled } : plugin)),
        },
    );

  const { mutateAsync } = useMutation({
    mutationKey: SWITCH_KEY,
    // One after the other, so that the last click decides.
    scope: { id: SWITCH_KEY.join() },
    mutationFn: async ({ id, enabled }: { id: string; enabled: boolean }): Promise<PluginEnabled> => {
      if (enabled) return client.enablePlugin(id);
      await client.disablePlugin(id);
      return { skipped: [] };
    },
    async onMutate({ id, enabled }) {
      // An answer that is still on its way would show the old state again.
      await queryClient.cancelQueries({ queryKey: pluginsQueryKey });
      show(id, enabled);
    },
    onSuccess({ bundleReady, skipped }) {
      if (bundleReady === false) toast.warning(t("plugin.error.bundleInstallFailed"));
      tellSkipped(skipped);
    },
    onError(error, { id, enabled }) {
      show(id, !enabled);
      toast.error(getErrorMessage(error));
    },
    onSettled: () => {
      if (queryClient.isMutating({ mutationKey: SWITCH_KEY }) === 1)
        return queryClient.invalidateQueries({ queryKey: pluginsQueryKey });
    },
  });

  const plugins = useMemo(
    () => data.plugins.filter(({ id }) => !pluginPolicies[id]?.hidden),
    [data, pluginPolicies],
  );
  return {
    plugins,
    isLoading,
    /** Answers whether it has worked. What went wrong has been told. */
    setPluginEnabled: (id: string, enabled: boolean): Promise<boolean> =>
      mutateAsync({ id, enabled }).then(
        () => true,
        () => false,
      ),
  };
}

/** Whether a plug-in can do something for the user now. */
export function usePluginAvailability() {
  const { plugins, isLoading } = usePlugins();
  return {
    isLoading,
    isAvailable: (id: string) =>
      plugins.some((plugin) => plugin.id === id && plugin.installed && plugin.enabled),
  };
}
