/*
 * Draws the visible rows of a file list and puts keyboard movement, a menu, renaming in place and
 * confirmed deletion on them. The rows come already flattened, each with its depth, so parents are
 * found by looking back through the list. One index says which row takes part in the Tab order,
 * and keys, focus and the menu all set it. Renaming goes by path and focus by index, so an effect
 * puts the focus right when the rows change. Changes to files run through `useFileChanges`, and
 * the caller hears of them only once they have reported a result.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import type { FileMatch } from "#bridge/desktop.ts";
import { askToConfirm } from "#ui/alert-dialog.tsx";
import { InlineRename } from "#ui/inline-rename.tsx";
import { MenuItem, MenuSeparator } from "#ui/menu.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { VirtualRows, type VirtualRowsHandle } from "#ui/virtual-rows.tsx";
import { fileExtension } from "../file-kinds.ts";
import { useFileChanges } from "../queries.ts";
import { FileRow, Indent } from "./file-row.tsx";
import type { FileTreeRow } from "./file-tree-rows.ts";

const ROW_HEIGHT_PX = 24;

/** What can be done to a file besides opening it. */
export interface FileRowActions {
  onAddToConversation?(file: FileMatch): void;
  /** Told afterwards; a folder takes everything below it along. */
  onRenamed(path: string, newPath: string): void;
  onDeleted(path: string): void;
}

/** The rows of a tree or of a search, with what can be done to each. One Tab stop: arrows lead on. */
export function FileRows({
  rows,
  selectedPath,
  showsPaths,
  onNearFolder,
  onOpen,
  actions,
}: {
  rows: FileTreeRow[];
  selectedPath?: string;
  /**
   * Also means that the list is flat: folders in it neither open nor close by key, and none is
   * drawn as folding.
   */
  showsPaths: boolean;
  /** The pointer has come to a closed one. */
  onNearFolder(path: string): void;
  /**
   * For a folder this serves to open and to close alike, so the caller has to toggle it.
   */
  onOpen(entry: FileMatch): void;
  /**
   * Without these the rows have no menu.
   */
  actions?: FileRowActions;
}) {
  const { t } = useTranslation("agent");
  const changes = useFileChanges();
  const [renaming, setRenaming] = useState<{ path: string; name: string }>();
  const [focused, setFocused] = useState(0);
  const list = useRef<HTMLDivElement>(null);
  const virtualRows = useRef<VirtualRowsHandle>(null);
  // The list can shrink below the remembered index: `focused` 9 with 4 rows left gives 3. An empty
  // list gives -1, which finds no row anywhere below.
  const reachable = Math.min(focused, rows.length - 1);
  // A ref, since a change needs no new render and `rename` must read the current value after its
  // wait.
  const hasFocus = useRef(false);
  /** Where a row has gone that had the focus */
  const renamed = useRef<string>(undefined);

  // Nobody is told that a row has gone with the focus; the one in its place goes on, or the one with its new name.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only other rows can have taken it away
  useEffect(() => {
    // A renamed row comes before the one at the old index, as a new name may sort elsewhere. If
    // these rows don't hold the new path yet, it stays noted for the next ones.
    const moved = indexOf(renamed.current);
    if (moved >= 0) {
      renamed.current = undefined;
      moveTo(moved);
    } else if (hasFocus.current && document.activeElement === document.body) focusRow(reachable);
  }, [rows]);

  function moveByKey(event: KeyboardEvent) {
    // Keys bubble up from the rename field too. Only a row's own control carries `data-row`, so
    // arrows in the field still move its caret.
    if ((event.target as HTMLElement).dataset.row === undefined) return;
    const row = rows[reachable];
    const isFolder = row?.kind === "entry" && row.entry.kind === "dir" && !showsPaths;
    // The nearest row above with a smaller depth. With depths 0, 1, 2, 1 and the last row
    // reachable, that is row 0. A top-level row gets -1, where there is no row, so the key does
    // nothing.
    const parent = rows.findLastIndex(({ depth }, at) => at < reachable && depth < (row?.depth ?? 0));
    const isOpen = isFolder && row.expanded;
    const target = {
      ArrowDown: reachable + 1,
      ArrowUp: reachable - 1,
      Home: 0,
      End: rows.length - 1,
      ArrowRight: isOpen ? reachable + 1 : undefined,
      ArrowLeft: isOpen ? undefined : parent,
    }[event.key];
    // Right on a closed folder opens it and Left on an open one closes it; the other two cases
    // move, to the row below or to the parent.
    if (isFolder && event.key === (isOpen ? "ArrowLeft" : "ArrowRight")) onOpen(row.entry);
    else if (target === undefined || !rows[target]) return;
    else moveTo(target);
    // Only a key that did something gets here, and it must not scroll the list as well. The others
    // keep their effect in the browser.
    event.preventDefault();
  }

  function moveTo(index: number) {
    // Makes the target one of the `keptRows` with the next render, so that there is an element to
    // focus even if it was far out of view.
    setFocused(index);
    virtualRows.current?.scrollToIndex(index);
    focusRow(index);
  }

  // Rows that stand for a loading or unreadable folder never match, nor does a missing path: both
  // give -1.
  const indexOf = (path?: string) => rows.findIndex((row) => row.kind === "entry" && row.entry.path === path);

  const rowControl = (index: number) => list.current?.querySelector<HTMLElement>(`[data-row="${index}"]`);

  function focusRow(index: number) {
    // Waits a frame so that a row just scrolled to or renamed can be rendered first. If it still
    // isn't there, nothing happens.
    requestAnimationFrame(() => rowControl(index)?.focus());
  }

  /** Whoever left the field by a key goes on at its row. */
  function endRenaming() {
    setRenaming(undefined);
    // The body is active when the field vanished while focused. After a click elsewhere something
    // else is, and keeps the focus.
    requestAnimationFrame(() => document.activeElement === document.body && focusRow(reachable));
  }

  async function remove(entry: FileMatch) {
    const { path, name, kind } = entry;
    // Looked up before the question is asked, so that closing the dialog leads back to this place
    // in the list.
    const index = indexOf(path);
    const isSure = await askToConfirm({
      destructive: true,
      title: t("file:confirmDeleteTitle", { name }),
      description: t(
        kind === "dir" ? "file:confirmDeleteFolderDescription" : "file:confirmDeleteDescription",
      ),
      cancelLabel: t("file:common.cancel"),
      confirmLabel: t("file:common.confirmDelete"),
      finalFocus: () => rowControl(index) ?? true,
    });
    if (isSure && (await changes.remove(path))) actions?.onDeleted(path);
  }

  async function rename(path: string, name: string) {
    endRenaming();
    const newPath = await changes.rename(path, name);
    // No new path means no rename to report: the caller isn't told and the focus isn't moved.
    if (newPath === undefined) return;
    actions?.onRenamed(path, newPath);
    // If the focus has left the list by now, the effect on `rows` must not pull it back.
    if (hasFocus.current) renamed.current = newPath;
  }

  const menuOf = (entry: FileMatch, { onAddToConversation }: FileRowActions) => (
    <>
      {onAddToConversation && (
        <MenuItem onSelect={() => onAddToConversation(entry)}>{t("file:addToConversation")}</MenuItem>
      )}
      {entry.kind === "file" && (
        <MenuItem onSelect={() => void changes.download(entry.path, entry.name)}>
          {t("file:download")}
        </MenuItem>
      )}
      <MenuItem
        onSelect={() => {
          // The menu's row need not be the reachable one. Making it so keeps it rendered during
          // the edit and lets `endRenaming` return to it.
          setFocused(indexOf(entry.path));
          setRenaming({ path: entry.path, name: entry.name });
        }}
      >
        {t("file:rename")}
      </MenuItem>
      <MenuSeparator />
      <MenuItem tone="destructive" onSelect={() => void remove(entry)}>
        {t("file:delete")}
      </MenuItem>
    </>
  );

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its rows are the controls, and share these keys
    <div
      ref={list}
      className="min-h-0 flex-1"
      onKeyDown={moveByKey}
      onFocus={() => {
        hasFocus.current = true;
      }}
      onBlur={() => {
        // React's blur bubbles, so a move from row to row passes through here too, and the focus
        // event that follows sets it to true again.
        hasFocus.current = false;
      }}
    >
      <VirtualRows
        ref={virtualRows}
        rows={rows}
        rowKey={(row) => (row.kind === "entry" ? row.entry.path : `inside:${row.path}`)}
        rowHeight={ROW_HEIGHT_PX}
        exactHeight
        keptRows={[reachable]}
        fade
        role="tree"
        aria-label={t("file.listLabel")}
        className="pb-3"
      >
        {(row, index) => {
          if (row.kind !== "entry")
            return (
              <Indent depth={row.depth}>
                {row.kind === "loading" ? (
                  <Spinner size={12} />
                ) : (
                  <span className="truncate pl-4.5 text-muted-foreground">{t("file:loadError")}</span>
                )}
              </Indent>
            );
          const { entry } = row;
          // Compared by path, so the field stays with its file when rows above it come or go.
          if (renaming?.path === entry.path)
            return (
              <Indent depth={row.depth}>
                <InlineRename
                  value={renaming.name}
                  markedLetters={entry.kind === "dir" ? undefined : stemOf(entry.name).length}
                  aria-label={t("file:rename")}
                  onValueChange={(name) => setRenaming({ ...renaming, name })}
                  onCancel={endRenaming}
                  onCommit={() => void rename(entry.path, renaming.name)}
                />
              </Indent>
            );
          return (
            <FileRow
              row={row}
              index={index}
              showsPath={showsPaths}
              isFolding={entry.kind === "dir" && !showsPaths}
              isSelected={entry.path === selectedPath}
              isReachable={index === reachable}
              onNear={() => entry.kind === "dir" && !row.expanded && onNearFolder(entry.path)}
              onFocus={() => setFocused(index)}
              onOpen={() => onOpen(entry)}
              menu={actions && menuOf(entry, actions)}
            />
          );
        }}
      </VirtualRows>
    </div>
  );
}

function stemOf(name: string): string {
  const extension = fileExtension(name);
  // Cuts off the extension and its dot: "report.pdf" loses 4 characters and leaves "report",
  // "a.tar.gz" leaves "a.tar". A name such as ".gitignore" has no extension and is marked whole.
  return extension ? name.slice(0, -extension.length - 1) : name;
}
