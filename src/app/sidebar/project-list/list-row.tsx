/*
 * Turns one described row of the sidebar's list into what is drawn for it. The row's kind picks
 * the component, and clicks go out through the shared row actions, so nothing here keeps state of
 * its own. The row component is memoised and compares `row` by identity: it relies on the list
 * handing in the same object for a row that says the same as before. A row object changed in place
 * would not be drawn again.
 */
import { FolderOpen, MessageSquare, Plus } from "lucide-react";
import { memo, type ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { NO_PROJECT_ID } from "#service-api/conversations.ts";
import { SectionHeader } from "#ui/collapsible-section.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { SessionStatusDot } from "../session-status-dot.tsx";
import { ProjectRow } from "./project-row.tsx";
import { useRowActions } from "./row-actions.ts";
import type { ListRow as Row } from "./row-descriptions.ts";
import { SessionRow } from "./session-row.tsx";

/** A row as it was described, and the few things about it that change without the list. */
export const ListRow = memo(function ListRow({
  row,
  active,
  renaming,
  reachable,
}: {
  row: Row;
  /** Stands for the conversation on screen. */
  active: boolean;
  renaming: boolean;
  /** The one row that the Tab key leads to; arrow keys lead on from there. */
  reachable: boolean;
}) {
  const { t } = useTranslation("agent");
  const actions = useRowActions();
  // With -1 a row is left out of the Tab order but can still be given the focus from code, which
  // moving by arrow keys needs.
  const tabIndex = reachable ? 0 : -1;
  // `hides` is set on a pager, a collapsed project or a collapsed header, the nearest row that
  // keeps a waiting conversation out of sight. Those three kinds are the ones that are handed the
  // mark below.
  const mark = row.hides && <SessionStatusDot status={row.hides} placement="trailing" />;
  // Rows of a project's conversations are indented, those of the chats are not. The `in` check is
  // needed because several kinds have no `workspaceId`; the failed row of the project list lacks
  // it too and so stays flush.
  const indented = "workspaceId" in row && row.workspaceId !== NO_PROJECT_ID;

  // There is no default: a kind added to the row type needs a case here, or its row draws nothing.
  switch (row.kind) {
    case "header":
      return <SidebarGroupHeader group={row.group} collapsed={row.collapsed} mark={mark} />;
    case "gap":
      return <div aria-hidden className="h-4" />;
    case "workspace":
      return (
        <ProjectRow
          rowKey={row.key}
          project={row.workspace}
          hint={row.hint}
          expanded={row.expanded}
          mark={mark}
          renaming={renaming}
          tabIndex={tabIndex}
        />
      );
    case "session":
      return (
        <SessionRow
          rowKey={row.key}
          session={row.session}
          indented={indented}
          active={active}
          renaming={renaming}
          tabIndex={tabIndex}
        />
      );
    case "noProjects":
      return <EmptyGroup icon={FolderOpen} text={t("project.noProjects")} />;
    // The chats get the large empty state, while an expanded project gets one slim line, so that
    // the projects below it stay close.
    case "empty":
      if (!indented) return <EmptyGroup icon={MessageSquare} text={t("project.noSessions")} />;
      return <p className="flex h-7 items-center pl-8 text-muted-foreground">{t("project.noSessions")}</p>;
    case "loading":
      return (
        <div className={`appear-late flex h-7 items-center ${indented ? "pl-8" : "justify-center"}`}>
          <Spinner label={t("common.loading")} />
        </div>
      );
    // With a `workspaceId` the row stands for that list of conversations, without one for the list
    // of projects itself, so a click has to load one or the other again.
    case "failed":
      return (
        <SidebarItem
          muted
          indented={indented}
          label={t("git.loadFailed")}
          hint={t("acp.retry")}
          tabIndex={tabIndex}
          onClick={() => (row.workspaceId ? actions.loadMore(row.workspaceId) : actions.reloadProjects())}
        />
      );
    // Both buttons can stand side by side: chats with three loaded pages and a further one show
    // "load more" and "collapse". A project's pager has only the first, as `showCollapse` is set
    // for chats alone.
    case "pager":
      return (
        <div className="flex">
          {row.showLoadMore && (
            <SidebarItem
              muted
              indented={indented}
              label={t("common.loadMore")}
              busy={row.isLoading}
              status={mark}
              tabIndex={tabIndex}
              onClick={() => actions.loadMore(row.workspaceId)}
            />
          )}
          {row.showCollapse && (
            <SidebarItem
              muted
              label={t("common.collapsePages")}
              tabIndex={tabIndex}
              onClick={() => actions.foldPages(row.workspaceId)}
            />
          )}
        </div>
      );
  }
});

/**
 * A mark arrives here only while the group is collapsed; once it is open, a row further down
 * carries it. Only the projects have a button to add one.
 */
function SidebarGroupHeader({
  group,
  collapsed,
  mark,
}: {
  group: "projects" | "chats";
  collapsed: boolean;
  mark: ReactNode;
}) {
  const { t } = useTranslation("agent");
  const { addProject, toggleGroup } = useRowActions();
  return (
    <SectionHeader
      label={t(group === "projects" ? "project.list" : "project.noProjectListTitle")}
      collapsed={collapsed}
      onToggle={() => toggleGroup(group)}
      actions={
        <>
          {mark}
          {group === "projects" && (
            <IconButton icon={Plus} size="2xs" label={t("project.newProject")} onClick={addProject} />
          )}
        </>
      }
    />
  );
}

function EmptyGroup({ icon, text }: { icon: typeof FolderOpen; text: string }) {
  return (
    <EmptyState icon={icon} title={text} className="h-20 py-0 text-muted-foreground [&_p]:font-normal" />
  );
}
