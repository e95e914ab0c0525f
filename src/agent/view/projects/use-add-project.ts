/*
 * Returns a function that opens the host's folder dialog, creates a project from the answer and
 * reports the outcome in a toast.
 */
import { useTranslation } from "react-i18next";
import { toast } from "#ui/toast.tsx";
import { useAppConfig } from "../../app-config.tsx";
import { getErrorMessage, isDuplicateWorkspacePathError } from "../../client/service-errors.ts";
import { useCreateWorkspace, useWorkspaceList } from "../../queries/workspaces.ts";

/** Makes a folder that the user picks a project. Absent where the host has no folder dialog. */
export function useAddProject(onAdded: (workspaceId: string) => void): (() => Promise<void>) | undefined {
  const { t } = useTranslation("agent");
  const { directoryPicker } = useAppConfig();
  const { data: workspaces = [] } = useWorkspaceList();
  const { mutateAsync: createWorkspace } = useCreateWorkspace();
  // Stands after the hooks, which have to run in the same order at each render.
  if (!directoryPicker) return undefined;
  return async () => {
    const folder = await directoryPicker();
    // Without a path there is nothing to create, so it ends without a message.
    if (!folder?.path) return;
    // Spares a request for a folder already in the list; paths are compared as exact strings.
    if (workspaces.some((workspace) => workspace.path === folder.path)) {
      toast.error(t("project.duplicatePath"));
      return;
    }
    try {
      const { id } = await createWorkspace(folder);
      onAdded(id);
      toast.success(t("project.createSuccess"));
    } catch (error) {
      // The service may still find a duplicate that the loaded list didn't show.
      if (isDuplicateWorkspacePathError(error)) toast.error(t("project.duplicatePath"));
      else toast.error(t("project.createFailed"), { description: getErrorMessage(error) });
    }
  };
}
