/*
 * Offers a function that starts adding a project and a dialog node for typing the folder by hand.
 * Picked and typed folders go through the same `create`, which checks for duplicates, calls the
 * service and shows the toasts. Its boolean answer tells the dialog whether to close.
 */
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import type { Workspace } from "#service-api/conversations.ts";
import { useAppConfig } from "#service-client/app-config.tsx";
import { getErrorMessage, isDuplicateWorkspacePathError } from "#service-client/client/service-errors.ts";
import { useCreateWorkspace, useWorkspaceList } from "#service-client/queries/workspaces.ts";
import { toast } from "#ui/toast.tsx";
import { NewProjectDialog } from "./new-project-dialog.tsx";

/**
 * Makes a folder that the user picks a project. Where the host has no folder dialog, or can't tell the folder's place,
 * the user types it into `dialog`, which is to be mounted and closes when `page` changes.
 */
export function useAddProject({
  onAdded,
  page = "",
}: {
  onAdded(workspaceId: string): void;
  page?: string;
}): {
  addProject(): Promise<void>;
  dialog: ReactNode;
} {
  const { t } = useTranslation("agent");
  const { directoryPicker } = useAppConfig();
  const { data: workspaces = [] } = useWorkspaceList();
  const { mutateAsync: createWorkspace } = useCreateWorkspace();
  // Remembers the page on which the dialog was opened. Opened on page "a", it counts as closed as
  // soon as `page` is "b", without an effect to reset it.
  const [typing, setTyping] = useState({ page, isOpen: false, name: "" });

  async function addProject() {
    try {
      // Without a folder dialog, a blank folder stands in for the answer and leads straight to
      // typing.
      const folder = directoryPicker ? await directoryPicker() : { name: "", path: "" };
      // A path is enough to create at once. A folder with only a name opens the dialog with that
      // name filled in, and no folder at all ends it quietly.
      if (folder?.path) await create(folder);
      else if (folder) setTyping({ page, isOpen: true, name: folder.name });
    } catch (error) {
      // Reached when the picker fails, as `create` handles its own errors; typing is then still
      // possible.
      toast.error(getErrorMessage(error));
      setTyping({ page, isOpen: true, name: "" });
    }
  }

  // Turns errors into a toast and false, so that the form gets an answer either way.
  async function create(folder: Pick<Workspace, "name" | "path">): Promise<boolean> {
    try {
      // Checked before the request; the service's own duplicate error below covers a list that is
      // not loaded or out of date.
      if (workspaces.some(({ path }) => path === folder.path)) {
        toast.error(t("project.duplicatePath"));
        return false;
      }
      const { id } = await createWorkspace(folder);
      onAdded(id);
      toast.success(t("project.createSuccess"));
      return true;
    } catch (error) {
      if (isDuplicateWorkspacePathError(error)) toast.error(t("project.duplicatePath"));
      else toast.error(t("project.createFailed"), { description: getErrorMessage(error) });
      return false;
    }
  }

  return {
    addProject,
    dialog: (
      <NewProjectDialog
        open={typing.isOpen && typing.page === page}
        onOpenChange={(isOpen) => setTyping({ ...typing, isOpen })}
        initialName={typing.name}
        onCreate={create}
      />
    ),
  };
}
