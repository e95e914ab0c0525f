/*
 * Wraps the two rename requests so that they answer true or false instead of throwing. Failures of
 * both kinds show the same toast with the error's message; the answer lets the caller drop a name
 * it already shows.
 */
import { useTranslation } from "react-i18next";
import { useRenameConversation } from "#agent/queries/conversation-changes.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { useUpdateWorkspace } from "#service-client/queries/workspaces.ts";
import { toast } from "#ui/toast.tsx";

/** Gives projects and conversations new names. The answer tells whether the service has taken it. */
export function useRenaming() {
  const { t } = useTranslation("agent");
  const { mutateAsync: renameConversation } = useRenameConversation();
  const { mutateAsync: updateWorkspace } = useUpdateWorkspace();

  // Takes a request that is already under way; awaiting it inside the `try` is what turns its
  // rejection into false.
  async function hasWorked(change: Promise<unknown>): Promise<boolean> {
    try {
      await change;
      return true;
    } catch (error) {
      toast.error(t("project.renameFailed"), { description: getErrorMessage(error) });
      return false;
    }
  }

  return {
    async renameProject(id: string, name: string): Promise<boolean> {
      const isDone = await hasWorked(updateWorkspace({ id, name }));
      if (isDone) toast.success(t("project.renameSuccess"));
      return isDone;
    },
    // Unlike a project, a conversation gets its new name without a toast of success.
    renameConversation: (id: string, name: string) => hasWorked(renameConversation({ id, name })),
  };
}
