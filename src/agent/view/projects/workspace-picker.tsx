/*
 * Lets the user choose a project for a conversation, add a new one or go without. All three end in
 * `onSelectWorkspace`, and the choice itself is held by the caller. The dialog for typing a folder
 * is rendered beside the select, since adding a project may need it.
 */
import { ChevronDown, Folder, FolderPlus, FolderX } from "lucide-react";
import { useTranslation } from "react-i18next";
import { NO_PROJECT_ID } from "#service-api/conversations.ts";
import { useWorkspaceList } from "#service-client/queries/workspaces.ts";
import { Button } from "#ui/button.tsx";
import { SearchSelect } from "#ui/search-select.tsx";
import { folderHints } from "./folder-hints.ts";
import { useAddProject } from "./use-add-project.tsx";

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
  // A project just added is selected at once, because its id goes straight to the selection
  // callback.
  const { addProject, dialog } = useAddProject({ onAdded: onSelectWorkspace });
  // Only projects that share a name get a note. For "/a/x/app" and "/b/x/app", both named "app",
  // the nearest folder "x" doesn't tell them apart, so the notes are "a/x" and "b/x".
  const hints = folderHints(workspaces);
  // Going without a project has a reserved id and is not looked up by name in the list.
  const isNone = currentWorkspaceId === NO_PROJECT_ID;
  // Undefined while the list is loading or when it lacks the id; the button then shows the default
  // label and has no path as its tooltip.
  const current = workspaces.find((workspace) => workspace.id === currentWorkspaceId);
  return (
    <>
      <SearchSelect
        side="top"
        trigger={
          <Button
            variant="ghost"
            size="xs"
            icon={isNone ? FolderX : Folder}
            iconAfter={ChevronDown}
            tooltip={current?.path}
            className="max-w-64 font-normal text-muted-foreground"
          >
            <bdi className="truncate">
              {isNone ? t("workspace.noProject") : (current?.name ?? t("workspace.defaultLabel"))}
            </bdi>
          </Button>
        }
        options={workspaces.map(({ id, name }) => ({ id, label: name, icon: Folder, note: hints.get(id) }))}
        value={currentWorkspaceId}
        onValueChange={onSelectWorkspace}
        searchPlaceholder={t("workspace.searchPlaceholder")}
        emptyText={t("workspace.noResults")}
        actions={[
          { label: t("workspace.add"), icon: FolderPlus, onSelect: addProject },
          {
            label: t("workspace.noProject"),
            icon: FolderX,
            checked: isNone,
            // An action and not one of the options, so it carries its own check mark, but it
            // reports through the same callback.
            onSelect: () => onSelectWorkspace(NO_PROJECT_ID),
          },
        ]}
      />
      {dialog}
    </>
  );
}
