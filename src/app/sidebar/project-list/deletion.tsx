import { type ReactNode, useRef } from "react";
import { useTranslation } from "react-i18next";
import { useDeleteConversation } from "#agent/queries/conversation-changes.ts";
import type { Conversation, Workspace } from "#service-api/conversations.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { useDeleteWorkspace } from "#service-client/queries/workspaces.ts";
import { AlertDialog } from "#ui/alert-dialog.tsx";
import { toast } from "#ui/toast.tsx";
import { usePageState } from "../page-state.ts";

export type DeletionTarget = { project: Workspace } | { conversation: Conversation };

/** Deletes projects and conversations, each only after a question. `dialog` is to be mounted beside the list. */
export function useDeletion({
  onDeleted,
  focusAfterwards,
}: {
  onDeleted(target: DeletionTarget): void;
  /** Answers who gets the focus in place of the row that is gone. */
  focusAfterwards(): HTMLElement | null | undefined;
}): {
  ask(target: DeletionTarget): void;
  dialog: ReactNode;
} {
  const { t } = useTranslation("agent");
  const [target, setTarget] = usePageState<DeletionTarget | undefined>(undefined);
  const { mutateAsync: deleteConversation } = useDeleteConversation();
  const { mutateAsync: deleteWorkspace } = useDeleteWorkspace();
  // The question stays readable while its dialog fades out.
  const last = useRef(target);
  if (target) last.current = target;
  const shown = last.current;
  const isDeleted = useRef(false);
  const group = shown && "project" in shown ? "project" : "session";

  /** After a failure the question stays, so that one can try again. */
  async function remove(): Promise<boolean> {
    if (!target) return true;
    try {
      await ("project" in target
        ? deleteWorkspace(target.project.id)
        : deleteConversation(target.conversation.id));
      isDeleted.current = true;
      toast.success(t(`${group}.deleteSuccess`));
      onDeleted(target);
      return true;
    } catch (error) {
      toast.error(t(`${group}.deleteFailed`), { description: getErrorMessage(error) });
      return false;
    }
  }

  return {
    ask(next) {
      isDeleted.current = false;
      setTarget(next);
    },
    dialog: (
      <AlertDialog
        destructive
        open={target !== undefined}
        onOpenChange={(open) => !open && setTarget(undefined)}
        title={t(`${group}.confirmDeleteTitle`, {
          name: shown && "project" in shown ? shown.project.name : "",
        })}
        description={t(`${group}.confirmDeleteDescription`)}
        cancelLabel={t("common.cancel")}
        confirmLabel={t("common.confirmDelete")}
        onConfirm={remove}
        finalFocus={() => {
          if (!isDeleted.current) return true;
          // A page that came up instead has the focus where the user goes on.
          return document.activeElement?.closest("main") ? false : (focusAfterwards() ?? false);
        }}
      >
        {shown && "conversation" in shown && (
          <p
            dir="auto"
            className="mt-3 line-clamp-3 rounded-md bg-tint/4 px-3 py-2 font-medium wrap-anywhere"
          >
            {shown.conversation.name}
          </p>
        )}
      </AlertDialog>
    ),
  };
}
