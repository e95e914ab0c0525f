import { ChevronDown, Folder, FolderPlus, FolderX } from "lucide-react";
import { useTranslation } from "react-i18next";
import { NO_PROJECT_ID } from "#service-api/conversations.ts";
import { Button } from "#ui/button.tsx";
import { Menu, MenuItem, MenuSeparator } from "#ui/menu.tsx";
import { useWorkspaceList } from "../../queries/workspaces.ts";
import { useAddProject } from "./use-add-project.ts";

/** In which folder a new conversation works. */
export function WorkspacePicker({
  currentWorkspaceId,
  onSelectWorkspace,
}: {
  currentWorkspaceId: string;
  onSelectWorkspace(id: string): void;
}) {
  const { t } = useTranslation("agent");
  const { data: workspaces = [] } = useWorkspaceList();
  const addProject = useAddProject(onSelectWorkspace);
  const isNone = currentWorkspaceId === NO_PROJECT_ID;
  const current = workspaces.find((workspace) => workspace.id === currentWorkspaceId);
  return (
    <Menu
      side="top"
      trigger={
        <Button
          variant="ghost"
          size="xs"
          icon={isNone ? FolderX : Folder}
          iconAfter={ChevronDown}
          title={current?.path}
          className="max-w-64 font-normal text-muted-foreground"
        >
          <span className="truncate">
            {isNone ? t("workspace.noProject") : (current?.name ?? t("workspace.defaultLabel"))}
          </span>
        </Button>
      }
    >
      {workspaces.map((workspace) => (
        <MenuItem
          key={workspace.id}
          icon={Folder}
          checked={workspace.id === currentWorkspaceId}
          onSelect={() => onSelectWorkspace(workspace.id)}
        >
          {workspace.name}
        </MenuItem>
      ))}
      {workspaces.length > 0 && <MenuSeparator />}
      {addProject && (
        <MenuItem icon={FolderPlus} onSelect={addProject}>
          {t("workspace.add")}
        </MenuItem>
      )}
      <MenuItem icon={FolderX} checked={isNone} onSelect={() => onSelectWorkspace(NO_PROJECT_ID)}>
        {t("workspace.noProject")}
      </MenuItem>
    </Menu>
  );
}
