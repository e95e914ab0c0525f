import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useRef } from "react";
import { useTranslation } from "react-i18next";
import { useAcpApiClient } from "#service-client/client-context.ts";
import { unapprovedSettings, useTrustFolder } from "#service-client/queries/folder-trust.ts";
import { askToConfirm } from "#ui/alert-dialog.tsx";
import { toast } from "#ui/toast.tsx";

/**
 * Lets a prompt into the folder only when the user trusts it, and asks him where that isn't known. Until he says yes, it stays
 * in its field.
 */
export function useFolderTrust(folder = ""): (send: () => void) => void {
  const { t } = useTranslation("agent");
  const api = useAcpApiClient();
  const queryClient = useQueryClient();
  const settings = unapprovedSettings(api, folder);
  const { data: known } = useQuery(settings);
  const { mutateAsync: trustFolder } = useTrustFolder();
  const isAsking = useRef(false);

  async function isTrusted(): Promise<boolean> {
    // Should the service not answer, the prompt finds out why.
    const found = await queryClient.fetchQuery({ ...settings, retry: false }).catch(() => []);
    if (found.length === 0) return true;
    const files = found.map((path) => (path.startsWith(`${folder}/`) ? path.slice(folder.length + 1) : path));
    const isConfirmed = await askToConfirm({
      title: t("project.trustTitle"),
      description: t("project.trustDescription", { folder, files: files.join("\n") }),
      confirmLabel: t("project.trust"),
      careful: true,
    });
    if (isConfirmed) await trustFolder(folder);
    return isConfirmed;
  }

  return (send) => {
    if (folder === "" || known?.length === 0) return send();
    if (isAsking.current) return;
    isAsking.current = true;
    isTrusted()
      .then((isYes) => isYes && send())
      .catch(() => toast.error(t("project.trustFailed")))
      .finally(() => {
        isAsking.current = false;
      });
  };
}
