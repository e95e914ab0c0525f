/*
 * Draws a project's row: its folder, name and hint, and the buttons and menu that act on it. The
 * row sits inside a wrapper that swaps it for a text field while it is being renamed and otherwise
 * hands back the name to show, which can be newer than the one in the project record. The row
 * changes nothing itself; toggling, renaming, deleting and the rest go through the shared row
 * actions.
 */
import { Folder, FolderOpen, FolderTree, SquarePen, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { NO_PROJECT_ID, type Workspace } from "#service-api/conversations.ts";
import { Icon } from "#ui/icon.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { MenuItem } from "#ui/menu.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { Tooltip } from "#ui/tooltip.tsx";
import { NamedRow } from "./named-row.tsx";
import { useRowActions } from "./row-actions.ts";
import { RowMenu } from "./row-menu.tsx";

/**
 * A name that is the same as before answers true at once, without a request or a toast. A missing
 * folder matters twice: its warning takes the place of `mark`, and the menu gains an item to
 * choose the folder anew. The buttons are left out for the `NO_PROJECT_ID` entry.
 */
export function ProjectRow({
  rowKey,
  project,
  hint,
  expanded,
  mark,
  renaming,
  tabIndex,
}: {
  /**
   * Names the row, not the project: renaming starts by this key, while the other actions take the
   * project or its id.
   */
  rowKey: string;
  project: Workspace;
  hint: string | undefined;
  expanded: boolean;
  /** Of a conversation that is hidden in it. */
  mark: ReactNode;
  renaming: boolean;
  /**
   * Shared with the menu and both buttons, so that they enter and leave the Tab order together
   * with their row.
   */
  tabIndex: number;
}) {
  const { t } = useTranslation("agent");
  const actions = useRowActions();
  return (
    <NamedRow
      name={project.name}
      renaming={renaming}
      indented
      onRename={async (name) => name === project.name || actions.renameProject(project.id, name)}
    >
      {(name) => (
        <SidebarItem
          icon={expanded ? FolderOpen : Folder}
          label={name}
          hint={hint}
          aria-expanded={expanded}
          tabIndex={tabIndex}
          status={project.isMissing ? <MissingFolder path={project.path} /> : mark}
          onClick={() => actions.toggleProject(project.id)}
          actionNames={[t("project.moreActions"), t("project.showFiles"), t("project.newConversation")]}
          actions={
            project.id !== NO_PROJECT_ID && (
              <>
                <RowMenu
                  of="project"
                  className="min-w-0 max-w-64"
                  tabIndex={tabIndex}
                  onRename={() => actions.startRename(rowKey)}
                  onDelete={() => actions.askToDelete({ project })}
                >
                  {project.isMissing && (
                    <MenuItem onSelect={() => actions.chooseFolder(project.id)}>
                      {t("project.chooseFolder")}
                    </MenuItem>
                  )}
                </RowMenu>
                <IconButton
                  icon={FolderTree}
                  size="2xs"
                  label={t("project.showFiles")}
                  tabIndex={tabIndex}
                  onClick={() => actions.showFiles({ projectId: project.id })}
                />
                <IconButton
                  icon={SquarePen}
                  size="2xs"
                  label={t("project.newConversation")}
                  tabIndex={tabIndex}
                  onClick={() => actions.newConversationIn(project.id)}
                />
              </>
            )
          }
        />
      )}
    </NamedRow>
  );
}

/**
 * The icon says nothing to a screen reader, so the tooltip's text, which includes the path, is
 * also its accessible name.
 */
function MissingFolder({ path }: { path: string }) {
  const { t } = useTranslation("agent");
  const label = t("project.folderMissing", { path });
  return (
    <Tooltip content={label}>
      <span role="img" aria-label={label} className="text-warning">
        <Icon of={TriangleAlert} size={14} />
      </span>
    </Tooltip>
  );
}
