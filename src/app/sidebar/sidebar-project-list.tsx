/*
 * Draws the projects and the conversations without a project as two sections that fold. What is
 * open is kept in the app state store, while opening and creating conversations is left to the
 * callbacks in the props. An open project and the second section both render Conversations, which
 * fetches for one workspace id. A closed one has no such component, so it runs no query of its
 * own.
 */
import { Folder, FolderOpen, Plus, SquarePen } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useWorkspaceConversations } from "#agent/queries/conversations.ts";
import { useWorkspaceList } from "#agent/queries/workspaces.ts";
import { useAddProject } from "#agent/view/projects/use-add-project.ts";
import { type Conversation, NO_PROJECT_ID, type Workspace } from "#service-api/conversations.ts";
import { SectionHeader } from "#ui/collapsible-section.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { useAppStateStore } from "../stores/app-state.ts";
import { isLeadingDotState, useSessionDotState } from "./session-dot-state.ts";
import { SessionStatusDot } from "./session-status-dot.tsx";

/**
 * Applies to the section without a project only. Projects pass no size and leave it to
 * useWorkspaceConversations.
 */
const SCRATCH_PAGE_SIZE = 40;

/**
 * Handed down whole through ProjectRow to Conversations, so a callback added here reaches both
 * without further wiring.
 */
export interface SidebarProjectListProps {
  /**
   * Undefined while no conversation is open, and then no row is marked active.
   */
  activeConversationId?: string;
  /** Opens a conversation. */
  onNavigate(id: string): void;
  onNewWorkspaceConversation(workspaceId: string): void;
  onWorkspaceCreated(workspaceId: string): void;
}

/** The projects with their conversations, then the conversations without a project. */
export function SidebarProjectList(props: SidebarProjectListProps) {
  const { t } = useTranslation("agent");
  // Undefined until the projects have loaded. The text for "no projects" asks for a length of
  // exactly 0, so it doesn't appear during loading.
  const { data: workspaces } = useWorkspaceList();
  const { projectsPanelCollapsed, scratchPanelCollapsed, toggleProjectsPanel, toggleScratchPanel } =
    useAppStateStore();
  // Can be empty, in which case the header gets no plus button.
  const addProject = useAddProject(props.onWorkspaceCreated);
  return (
    <>
      <SectionHeader
        label={t("project.list")}
        collapsed={projectsPanelCollapsed}
        onToggle={toggleProjectsPanel}
        actions={
          addProject && (
            <IconButton icon={Plus} size="2xs" label={t("project.newProject")} onClick={addProject} />
          )
        }
      />
      {!projectsPanelCollapsed &&
        workspaces?.map((workspace) => <ProjectRow key={workspace.id} workspace={workspace} {...props} />)}
      {!projectsPanelCollapsed && workspaces?.length === 0 && <EmptyRow text={t("project.noProjects")} />}
      <div className="h-4" aria-hidden />
      <SectionHeader
        label={t("project.noProjectListTitle")}
        collapsed={scratchPanelCollapsed}
        onToggle={toggleScratchPanel}
      />
      {!scratchPanelCollapsed && (
        <Conversations workspaceId={NO_PROJECT_ID} pageSize={SCRATCH_PAGE_SIZE} {...props} />
      )}
    </>
  );
}

/**
 * Keeps `workspace` for itself and passes the other props on. Closing the project removes its
 * Conversations, and opening it mounts them afresh.
 */
function ProjectRow({ workspace, ...props }: SidebarProjectListProps & { workspace: Workspace }) {
  const { t } = useTranslation("agent");
  const expanded = useAppStateStore((state) => state.expandedProjectIds.includes(workspace.id));
  const toggleProjectExpanded = useAppStateStore((state) => state.toggleProjectExpanded);
  return (
    <>
      <SidebarItem
        icon={expanded ? FolderOpen : Folder}
        label={workspace.name}
        aria-expanded={expanded}
        onClick={() => toggleProjectExpanded(workspace.id)}
        actions={
          <IconButton
            icon={SquarePen}
            size="2xs"
            label={t("project.newConversation")}
            onClick={() => props.onNewWorkspaceConversation(workspace.id)}
          />
        }
      />
      {expanded && <Conversations workspaceId={workspace.id} indented {...props} />}
    </>
  );
}

function Conversations({
  workspaceId,
  pageSize,
  indented = false,
  activeConversationId,
  onNavigate,
}: SidebarProjectListProps & { workspaceId: string; pageSize?: number; indented?: boolean }) {
  const { t } = useTranslation("agent");
  const { data, isFetching, isError, hasNextPage, fetchNextPage } = useWorkspaceConversations(
    workspaceId,
    true,
    pageSize,
  );
  // Joins the pages in the order they were fetched; without data the list is empty and the checks
  // below decide what to show.
  const conversations = data?.pages.flatMap((page) => page.items) ?? [];
  // The order matters: a failure draws nothing, since "no conversations" would be a false claim,
  // and a running request shows the spinner. Only a finished, empty answer brings the text. Once
  // there are rows they stay: while a second page loads after the first 40, all 40 remain in view.
  if (conversations.length === 0) {
    if (isError) return null;
    return isFetching ? (
      <div className={`flex h-7 items-center ${indented ? "pl-8" : "pl-2"}`}>
        <Spinner />
      </div>
    ) : (
      <EmptyRow text={t("project.noSessions")} indented={indented} />
    );
  }
  // The button for more is disabled during a request, so a second press can't ask for the same
  // page again.
  return (
    <>
      {conversations.map((conversation) => (
        <SessionRow
          key={conversation.id}
          conversation={conversation}
          indented={indented}
          active={conversation.id === activeConversationId}
          onNavigate={onNavigate}
        />
      ))}
      {hasNextPage && (
        <SidebarItem
          muted
          indented={indented}
          label={t("common.loadMore")}
          disabled={isFetching}
          status={isFetching && <Spinner />}
          onClick={() => fetchNextPage()}
        />
      )}
    </>
  );
}

/**
 * Passes the trailing dot in every state, because SessionStatusDot draws nothing where it doesn't
 * belong. The icon is left undefined instead, so that SidebarItem isn't given an element with
 * nothing to show.
 */
function SessionRow({
  conversation,
  indented,
  active,
  onNavigate,
}: {
  conversation: Conversation;
  indented: boolean;
  active: boolean;
  onNavigate(id: string): void;
}) {
  const status = useSessionDotState(conversation.id, conversation.status);
  return (
    <SidebarItem
      icon={isLeadingDotState(status) ? <SessionStatusDot status={status} placement="leading" /> : undefined}
      label={conversation.name}
      indented={indented}
      active={active}
      status={<SessionStatusDot status={status} placement="trailing" />}
      onClick={() => onNavigate(conversation.id)}
    />
  );
}

/**
 * Has the height and indentation of the spinner's row in Conversations, so nothing below moves
 * when the text replaces it.
 */
function EmptyRow({ text, indented = false }: { text: string; indented?: boolean }) {
  return (
    <p className={`flex h-7 items-center text-muted-foreground ${indented ? "pl-8" : "pl-2"}`}>{text}</p>
  );
}
