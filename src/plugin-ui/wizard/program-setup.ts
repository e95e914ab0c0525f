import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import { useTranslation } from "react-i18next";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { usePluginClient } from "#service-client/client-context.ts";
import { toast } from "#ui/toast.tsx";
import { pluginsQueryKey } from "../plugins.ts";
import { useTellSkipped } from "../skipped-skills.ts";

/** How far the set-up of a plug-in's program is, and the steps that the user can take. Each tells how it went. */
export function useProgramSetup(pluginId: string, isInstalled: boolean) {
  const client = usePluginClient();
  const queryClient = useQueryClient();
  const { t } = useTranslation("harness-presentation");
  const tellSkipped = useTellSkipped();
  // What was said before holds no longer.
  const notice = { id: `${pluginId}-setup` };
  const statusKey = [`${pluginId}-install-status`];
  const status = useQuery({
    queryKey: statusKey,
    queryFn: () => client.fetchInstallStatus(pluginId),
    enabled: isInstalled,
    // Whoever opens the dialog again wants to know how it is now.
    gcTime: 0,
  });
  const refresh = () =>
    Promise.all([pluginsQueryKey, statusKey].map((queryKey) => queryClient.invalidateQueries({ queryKey })));

  const install = useMutation({
    mutationFn: () => client.installBundle(pluginId),
    async onSuccess({ skipped }) {
      await refresh();
      toast.success(t("plugin.wizard.install.done"), notice);
      tellSkipped(skipped);
    },
  });
  const redetect = useMutation({
    mutationFn: () => client.redetectPlugin(pluginId),
    async onSuccess({ installed }) {
      await refresh();
      if (installed) toast.close(notice.id);
      else toast.warning(t("plugin.wizard.install.notDetected"), notice);
    },
  });
  const remove = useMutation({
    mutationFn: () => client.removeBundle(pluginId),
    onSuccess: () => void toast.success(t("plugin.wizard.removed"), notice),
    onSettled: refresh,
  });

  const steps = [install, redetect, remove];
  const latest = steps.toSorted((a, b) => b.submittedAt - a.submittedAt)[0];
  return {
    status,
    install,
    redetect,
    remove,
    error: latest?.error ? getErrorMessage(latest.error) : undefined,
  };
}
