/*
 * Draws one file path as a panel row, with its short name as the label and the full path as the
 * tooltip. The workspace root is read from the file viewer's store, so a new root decides afresh
 * whether the row can be clicked.
 */
import { fileIconFor } from "#file/file-kinds.ts";
import { useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import { isWorkspacePath } from "#file/workspace-path.ts";
import { pathName } from "#rich-text/path-name.ts";
import { PanelButton, PanelText } from "./panel-rows.tsx";

/** Only files of the workspace can be opened. */
export function FileEntry({ path, indented }: { path: string; indented?: boolean }) {
  const root = useFileViewerStore((state) => state.workspaceRoot);
  const entry = { icon: fileIconFor(path), label: pathName(path), title: path, indented };
  if (!isWorkspacePath(path, root)) return <PanelText {...entry} />;
  return <PanelButton {...entry} onClick={() => useFileViewerStore.getState().openFile(path)} />;
}
