/*
 * Draws headers, projects and conversations as one flat run of rows and joins keyboard, renaming,
 * deletion and adding to it. useListRows supplies the rows, and useRowFocus turns keys into moves
 * and calls fold and unfold. The rows reach their operations through the one `actions` object that
 * the provider hands down. Several callbacks use constants declared further down, which works
 * because they run after the render and not during it.
 */
import { useLocation, useParams } from "@tanstack/react-router";
import { useEffect, useRef } from "react";
import { useTranslation } from "react-i18next";
import { useAddProject } from "#agent/view/projects/use-add-project.tsx";
import { NO_PROJECT_ID } from "#service-api/conversations.ts";
import { useConversation } from "#service-client/queries/conversations.ts";
import { VirtualRows, type VirtualRowsHandle } from "#ui/virtual-rows.tsx";
import { useConversationNav } from "../../routes/use-conversation-nav.ts";
import { useAppStateStore, useExpandedProjects, usePanelCollapse } from "../../stores/app-state.ts";
import { usePageState } from "../page-state.ts";
import { type DeletionTarget, useDeletion } from "./deletion.tsx";
import { ListRow } from "./list-row.tsx";
import { useListRows } from "./list-rows.ts";
import { useChooseFolder } from "./moved-folder.ts";
import { useRenaming } from "./renaming.ts";
import { RowActionsProvider, useLastingActions } from "./row-actions.ts";
import type { ListRow as Row } from "./row-descriptions.ts";
import { useRowFocus } from "./row-focus.ts";
import { useShowFiles } from "./show-files.ts";

/** The projects with their conversations, then the conversations without a project. */
export function SidebarProjectList({ onShowFiles }: { onShowFiles(): void }) {
  const { t } = useTranslation("agent");
  const page = useLocation({ select: ({ pathname }) => pathname });
  const { conversationId } = useParams({ strict: false });
  const { data: conversation } = useConversation(conversationId);
  // One key for the whole list, so starting to rename a second row ends it for the first.
  const [renamingKey, setRenamingKey] = usePageState<string | undefined>(undefined);
  const { rows, lists, reloadProjects } = useListRows();

  const list = useRef<HTMLElement>(null);
  const virtualRows = useRef<VirtualRowsHandle>(null);
  // Without a conversation in the address `conversationId` is undefined and no row matches, so the
  // Tab key starts at the list's beginning.
  const activeRow = (row: Row) => row.kind === "session" && row.session.id === conversationId;
  // fold and unfold are hoisted, but `actions` is not yet set here. They may only be called from
  // events; a call during the render would throw.
  const focus = useRowFocus({
    rows,
    defaultKey: rows.find(activeRow)?.key,
    list,
    virtualRows,
    onLeft: fold,
    onRight: unfold,
  });

  const { addProject, dialog: newProjectDialog } = useAddProject({ onAdded: showNewProject, page });
  const deletion = useDeletion({
    onDeleted(target) {
      const { selectedWorkspaceId, setSelectedWorkspaceId } = useAppStateStore.getState();
      // A deleted project must not stay selected, or the next conversation would be meant for it.
      // The store is read at this moment because the selection may have changed since the last
      // render.
      if ("project" in target && selectedWorkspaceId === target.project.id) {
        setSelectedWorkspaceId(NO_PROJECT_ID);
      }
      // Comes after the selection is put right, so that the page for a new conversation no longer
      // finds the deleted project selected.
      if (isOnScreen(target)) actions.newConversation();
    },
    focusAfterwards: focus.focusedControl,
  });
  const { onToggleProjects, onToggleScratch } = usePanelCollapse();
  const { onToggleProjectExpanded } = useExpandedProjects();
  // The hooks within this object run at every render in the order written, so none of them may
  // move behind a condition.
  const actions = useLastingActions({
    ...useConversationNav(),
    ...useRenaming(),
    addProject,
    reloadProjects,
    toggleGroup: (group) => (group === "projects" ? onToggleProjects() : onToggleScratch()),
    toggleProject(id) {
      onToggleProjectExpanded(id);
      // Read after the toggle: an id that is missing now belongs to a project that has just been
      // closed.
      if (!useAppStateStore.getState().expandedProjectIds.includes(id)) lists.forget(id);
    },
    chooseFolder: useChooseFolder(),
    showFiles: useShowFiles(conversation, onShowFiles),
    startRename: setRenamingKey,
    endRename: () => setRenamingKey(undefined),
    askToDelete: deletion.ask,
    loadMore: lists.loadMore,
    foldPages: lists.foldPages,
  });

  function showNewProject(workspaceId: string) {
    // The new row may not be among `rows` yet, so its key is kept for the effect below. The form
    // must match the keys of the project rows: the id "a1" gives "p:ws:a1".
    newProjectKey.current = `p:ws:${workspaceId}`;
    // Where a conversation is about to start, it starts in the new project.
    if (page === "/") useAppStateStore.getState().setSelectedWorkspaceId(workspaceId);
  }

  const newProjectKey = useRef<string>(undefined);
  // Tries again whenever the rows change, until the new project is among them. The key is cleared
  // before scrolling, so later changes don't pull the list back to it.
  useEffect(() => {
    const index = rows.findIndex(({ key }) => key === newProjectKey.current);
    if (index < 0) return;
    newProjectKey.current = undefined;
    virtualRows.current?.scrollToIndex(index);
  }, [rows]);

  // A project counts as on screen when the open conversation belongs to it. Until that
  // conversation's record has loaded, the answer for a project is false.
  function isOnScreen(target: DeletionTarget): boolean {
    if ("conversation" in target) return target.conversation.id === conversationId;
    return conversation?.extra.workspaceId === target.project.id;
  }

  // Closes an open header or project and leaves the focus there; from elsewhere it answers the
  // nearest header or project above. With a header at 0, a project at 1 and its conversations at 2
  // and 3, row 3 leads to 1, and the closed project to 0. A closed first header gives -1, for
  // which focusRow finds no row and does nothing.
  function fold(row: Row, index: number): number | undefined {
    if (row.kind === "header" && !row.collapsed) actions.toggleGroup(row.group);
    else if (row.kind === "workspace" && row.expanded) actions.toggleProject(row.workspace.id);
    else
      return rows.findLastIndex(({ kind }, at) => at < index && (kind === "header" || kind === "workspace"));
    return undefined;
  }

  // The actions only flip a state, so without these checks the right arrow would close what is
  // already open.
  function unfold(row: Row): undefined {
    if (row.kind === "header" && row.collapsed) actions.toggleGroup(row.group);
    if (row.kind === "workspace" && !row.expanded) actions.toggleProject(row.workspace.id);
  }

  // The dialogs stand outside the `nav` because React events rise through the component tree, even
  // out of a portal. Inside it, their keys and focus would reach `focus.listProps`.
  return (
    <RowActionsProvider value={actions}>
      {lists.loaders}
      <nav ref={list} aria-label={t("project.list")} className="min-h-0 flex-1" {...focus.listProps}>
        <VirtualRows
          ref={virtualRows}
          rows={rows}
          rowKey={(row) => row.key}
          rowHeight={heightOf}
          exactHeight
          keptRows={focus.keptRows}
          fade
          className="px-2.5 pt-3.5 pb-4"
        >
          {(row, index) => (
            <ListRow
              row={row}
              active={activeRow(row)}
              renaming={row.key === renamingKey}
              reachable={index === focus.reachable}
            />
          )}
        </VirtualRows>
      </nav>
      {newProjectDialog}
      {deletion.dialog}
    </RowActionsProvider>
  );
}

const ROW_HEIGHT_PX = 28;
const GAP_PX = 16;
const EMPTY_GROUP_PX = 80;

/**
 * The text for an empty group gets more room than the one for an empty project: "empty" under
 * NO_PROJECT_ID gives 80, under a project 28. A gap gives 16. A row drawn at another height needs
 * its number changed here too.
 */
function heightOf(row: Row): number {
  const isEmptyGroup =
    row.kind === "noProjects" || (row.kind === "empty" && row.workspaceId === NO_PROJECT_ID);
  return isEmptyGroup ? EMPTY_GROUP_PX : row.kind === "gap" ? GAP_PX : ROW_HEIGHT_PX;
}
