/*
 * Connects the pages' file channels to the functions that do the work. A call names a root and
 * something below it. Reading, writing and making folders resolve the path here, while the other
 * handlers pass root and path on. Searches run in the disk threads.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { IpcChannels } from "#bridge/channels.ts";
import type { DesktopShell } from "#shell/port.ts";
import { askDisk } from "./disk-threads.ts";
import { removeFile, renameFile, saveFileAs } from "./file-changes.ts";
import { listFolder } from "./list-folder.ts";
import { resolveWithinRoot } from "./resolve-within-root.ts";

/** Lets pages browse and edit the files below a folder that they name. */
export function registerFsIpc({ app, dialogs, windows }: DesktopShell): void {
  // Drops the window before the arguments reach serve. Saving a copy needs it for the dialog, and
  // so registers without this helper.
  const handle = <Args extends unknown[]>(channel: string, serve: (...args: Args) => Promise<unknown>) =>
    windows.handle(channel, (_window, ...args) => serve(...(args as unknown as Args)));

  handle(IpcChannels.FsList, listFolder);
  handle(IpcChannels.FsReadText, async (root: string, path: string) =>
    readFile(resolveWithinRoot(root, path), "utf8"),
  );
  // Replaces the whole content and creates a missing file, but fails when its folder is missing.
  handle(IpcChannels.FsWrite, async (root: string, path: string, text: string) =>
    writeFile(resolveWithinRoot(root, path), text),
  );
  handle(IpcChannels.FsMkdir, async (root: string, path: string) => {
    // Missing parents are made too, and an existing folder is no error. The result of mkdir isn't
    // returned to the page.
    await mkdir(resolveWithinRoot(root, path), { recursive: true });
  });
  handle(IpcChannels.FsRename, renameFile);
  handle(IpcChannels.FsRemove, removeFile);
  handle(IpcChannels.FsSearch, (root: string, query: string) => askDisk("searchFiles", root, query));
  windows.handle(IpcChannels.FsSaveAs, (window, root: string, path: string, name: string) =>
    saveFileAs(root, path, name, (suggested) =>
      dialogs.saveFile(join(app.folders.downloads, suggested), window),
    ),
  );
}
