/*
 * Draws one conversation of the list with its state and the buttons that act on it. The state
 * comes from useSessionDotState and is shown before the name or behind it, not in both places.
 * Clicks go to the shared row actions, and renaming passes through NamedRow, so the row keeps
 * nothing of its own.
 */
import { Clock, FolderTree } from "lucide-react";
import { useTranslation } from "react-i18next";
import type { Conversation } from "#service-api/conversations.ts";
import { IconButton } from "#ui/icon-button.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { isLeadingDotState, useSessionDotState } from "../session-dot-state.ts";
import { SessionStatusDot, STATUS_LABELS } from "../session-status-dot.tsx";
import { NamedRow } from "./named-row.tsx";
import { useRowActions } from "./row-actions.ts";
import { RowMenu } from "./row-menu.tsx";

export function SessionRow({
  rowKey,
  session,
  indented,
  active,
  renaming,
  tabIndex,
}: {
  /**
   * Goes to startRename, and the list then compares it with each row's key. It must be the key of
   * this row there, or choosing to rename would have no effect on it.
   */
  rowKey: string;
  session: Conversation;
  /**
   * Also decides about the files button, which only a row without indentation carries.
   * `actionNames` follows the same condition and has to stay in step with the buttons.
   */
  indented: boolean;
  active: boolean;
  renaming: boolean;
  /**
   * Shared by the row and its buttons, so that they enter and leave the Tab order together.
   */
  tabIndex: number;
}) {
  const { t } = useTranslation("agent");
  const actions = useRowActions();
  const status = useSessionDotState(session.id, session.status);
  // An error or a pause takes the icon's place even from the clock: a failed conversation with a
  // `cronId` shows the error. TypeScript carries the type guard through this constant, which is
  // why `STATUS_LABELS[status]` compiles below without a check for "none".
  const isStopped = isLeadingDotState(status);
  return (
    <NamedRow
      name={session.name}
      renaming={renaming}
      indented={indented}
      onRename={(name) => actions.renameConversation(session.id, name)}
    >
      {(name) => (
        <SidebarItem
          icon={
            isStopped ? (
              <SessionStatusDot status={status} placement="leading" />
            ) : session.extra.cronId ? (
              Clock
            ) : undefined
          }
          label={name}
          indented={indented}
          active={active}
          tabIndex={tabIndex}
          aria-description={isStopped ? t(STATUS_LABELS[status]) : undefined}
          status={
            !isStopped && status !== "none" && <SessionStatusDot status={status} placement="trailing" />
          }
          onClick={() => actions.openConversation(session.id)}
          actionNames={
            indented ? [t("session.moreActions")] : [t("session.showFiles"), t("session.moreActions")]
          }
          actions={
            <>
              {!indented && (
                <IconButton
                  icon={FolderTree}
                  size="2xs"
                  label={t("session.showFiles")}
                  tabIndex={tabIndex}
                  onClick={() => actions.showFiles({ conversationId: session.id })}
                />
              )}
              <RowMenu
                of="session"
                className="w-24 min-w-24"
                tabIndex={tabIndex}
                onRename={() => actions.startRename(rowKey)}
                onDelete={() => actions.askToDelete({ conversation: session })}
              />
            </>
          }
        />
      )}
    </NamedRow>
  );
}
