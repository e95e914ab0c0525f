/*
 * Hands out a function that asks for a folder through the configured picker and stores its path on
 * the project with the given id. A failure of either step ends in a toast, so callers need not
 * catch anything.
 */
import { useTranslation } from "react-i18next";
import { useAppConfig } from "#service-client/app-config.tsx";
import { getErrorMessage, isDuplicateWorkspacePathError } from "#service-client/client/service-errors.ts";
import { useUpdateWorkspace } from "#service-client/queries/workspaces.ts";
import { toast } from "#ui/toast.tsx";

/** Lets the user show where a project's folder has gone; its conversations go on there. */
export function useChooseFolder(): (projectId: string) => Promise<void> {
  const { t } = useTranslation("agent");
  const { directoryPicker } = useAppConfig();
  const { mutateAsync: updateWorkspace } = useUpdateWorkspace();
  return async (id) => {
    try {
      // Without a picker, or without a path in its answer, the project stays as it is.
      const folder = await directoryPicker?.();
      if (folder?.path) await updateWorkspace({ id, path: folder.path });
    } catch (error) {
      toast.error(isDuplicateWorkspacePathError(error) ? t("project.duplicatePath") : getErrorMessage(error));
    }
  };
}
