import type { DesktopFs } from "#bridge/desktop.ts";
import type { FileSystemProvider } from "#service-client/file-system.ts";

/** The files of one project's folder, by way of the desktop, which lets nothing out of that folder. */
export function createWorkspaceFileSystem(
  fs: DesktopFs,
  { id, path: folder }: { id: string; path: string },
): FileSystemProvider {
  return {
    workspaceId: id,
    list: (path) => fs.list(folder, path),
    search: (query) => fs.search(folder, query),
    readText: (path) => fs.readText(folder, path),
    rawUrl: (path) => `${fs.rawBase}?root=${encodeURIComponent(folder)}&path=${encodeURIComponent(path)}`,
    download: (path, name) => fs.saveAs(folder, path, name),
    write: (path, text) => fs.write(folder, path, text),
    mkdir: (path) => fs.mkdir(folder, path),
    rename: (from, to) => fs.rename(folder, from, to),
    remove: (path) => fs.remove(folder, path),
  };
}
