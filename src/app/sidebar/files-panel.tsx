/*
 * Puts a file browser in the sidebar and connects it to the rest of the app. Files come from the
 * provider handed in, which FileSystemScope passes down to the browser. Selecting, renaming and
 * deleting go to the viewer's store, whose active target in turn decides what the browser marks as
 * selected. Adding a file to the conversation goes to the composer on screen instead.
 */
import { useIsFetching, useQueryClient } from "@tanstack/react-query";
import { useParams } from "@tanstack/react-router";
import { ArrowLeft, RefreshCw } from "lucide-react";
import { useTranslation } from "react-i18next";
import { refreshFileTreeNow } from "#agent/events/file-tree-refresh.ts";
import { FileBrowser } from "#file/browser/file-browser.tsx";
import { FileSystemScope } from "#file/file-system.ts";
import { fsQueryKeys } from "#file/query-keys.ts";
import { selectActiveViewerTarget, useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import { toWorkspaceRelative } from "#file/workspace-path.ts";
import type { FileSystemProvider } from "#service-client/file-system.ts";
import { CollapsibleSection } from "#ui/collapsible-section.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { putIntoPrompt } from "../layouts/composer-on-screen.ts";
import { usePanelCollapse } from "../stores/app-state.ts";

/** The files of the page on screen, in the place of the projects. */
export function FilesPanel({
  files,
  root,
  onBack,
}: {
  files: FileSystemProvider;
  /**
   * Serves as the browser's `key` too, so a change of root mounts a new browser and drops the
   * state kept in the old one.
   */
  root: string | null;
  onBack(): void;
}) {
  const { t } = useTranslation("agent");
  // The panel isn't tied to one route, hence the loose lookup. On a page without a conversation
  // this is undefined, and the action for adding a file to it is left out.
  const { conversationId } = useParams({ strict: false });
  const queryClient = useQueryClient();
  // Counts all running queries under the file system's root key, so the refresh icon also spins
  // for loads that the button didn't start.
  const isFetching = useIsFetching({ queryKey: fsQueryKeys.root }) > 0;
  const { files: collapsed, onToggleFiles } = usePanelCollapse();
  // Read once without subscribing, as only the store's functions are needed; the value that
  // changes is subscribed to in the next line.
  const { openFile, renameFileTab, closeFileTab } = useFileViewerStore.getState();
  // The viewer may show something other than a file, or nothing; the browser then gets no selected
  // path.
  const shown = useFileViewerStore(selectActiveViewerTarget);
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-2 pt-3.5">
      <div className="px-2.5">
        <SidebarItem icon={ArrowLeft} label={t("file.backToProjects")} onClick={onBack} />
      </div>
      <CollapsibleSection
        grow
        label={t("file.listLabel")}
        collapsed={collapsed}
        onToggle={onToggleFiles}
        className="px-2.5"
        actions={
          <IconButton
            icon={RefreshCw}
            size="2xs"
            label={t("file.refresh")}
            className={isFetching ? "animate-spin" : ""}
            onClick={() => refreshFileTreeNow(queryClient)}
          />
        }
      >
        <FileSystemScope value={files}>
          <FileBrowser
            key={root}
            selectedPath={shown?.kind === "file" ? toWorkspaceRelative(shown.path, root) : undefined}
            onSelectFile={openFile}
            actions={{
              onAddToConversation: conversationId
                ? ({ name, path }) =>
                    putIntoPrompt((composer) => composer.insertFileMention({ id: path, name, path }))
                : undefined,
              onRenamed: renameFileTab,
              onDeleted: closeFileTab,
            }}
          />
        </FileSystemScope>
      </CollapsibleSection>
    </div>
  );
}
