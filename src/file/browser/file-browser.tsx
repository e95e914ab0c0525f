import { ChevronRight, Ellipsis, Folder, FolderOpen } from "lucide-react";
import { type KeyboardEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import type { FileMatch } from "#bridge/desktop.ts";
import { askToConfirm } from "#ui/alert-dialog.tsx";
import { Button } from "#ui/button.tsx";
import { classNames } from "#ui/class-names.ts";
import { EmptyState } from "#ui/empty-state.tsx";
import { Icon } from "#ui/icon.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { InlineRename } from "#ui/inline-rename.tsx";
import { Menu, MenuItem, MenuSeparator } from "#ui/menu.tsx";
import { SearchField } from "#ui/search-field.tsx";
import { SkeletonRows } from "#ui/skeleton.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { VirtualRows, type VirtualRowsHandle } from "#ui/virtual-rows.tsx";
import { fileIconFor } from "../file-kinds.ts";
import { useFileChanges, useFileSearch } from "../queries.ts";
import { type FileTreeRow, useFileTreeRows } from "./file-tree-rows.ts";
import { UploadButton } from "./upload-button.tsx";

const ROW_HEIGHT_PX = 24;
const STEP_PX = 14;

/** What can be done to a file besides opening it. */
export interface FileRowActions {
  onAddToConversation?(file: FileMatch): void;
  /** Told afterwards; a folder takes everything below it along. */
  onRenamed(path: string, newPath: string): void;
  onDeleted(path: string): void;
}

/** The files of the scope: their tree, or what a search finds among them. */
export function FileBrowser({
  selectedPath,
  onSelectFile,
  actions,
}: {
  selectedPath?: string;
  onSelectFile(path: string): void;
  /** Without them the files are there to choose from. */
  actions?: FileRowActions;
}) {
  const { t } = useTranslation("file");
  const [search, setSearch] = useState("");
  const tree = useFileTreeRows();
  const found = useFileSearch(search);
  const isSearching = search.trim() !== "";
  const rows = isSearching
    ? (found.data ?? []).map((entry): FileTreeRow => ({ kind: "entry", entry, depth: 0, expanded: false }))
    : tree.rows;

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-1.5">
      <div className="flex shrink-0 items-center gap-1">
        <SearchField
          value={search}
          onValueChange={setSearch}
          placeholder={t("searchPlaceholder")}
          aria-label={t("searchPlaceholder")}
          className="flex-1"
        />
        <UploadButton />
      </div>
      {rows.length > 0 ? (
        <Rows
          rows={rows}
          selectedPath={selectedPath}
          showsPaths={isSearching}
          onOpen={(entry) => {
            if (entry.kind === "file") return onSelectFile(entry.path);
            if (!isSearching) return tree.toggle(entry.path);
            // A folder that was found shows what is in it.
            tree.reveal(entry.path);
            setSearch("");
          }}
          actions={actions}
        />
      ) : isSearching ? (
        <EmptyState title={t(found.isFetching || !found.data ? "searching" : "noMatch")} />
      ) : tree.status === "pending" ? (
        <SkeletonRows rowClassName="h-6" className="px-2" />
      ) : tree.status === "error" ? (
        <EmptyState title={t("loadError")}>
          <Button onClick={tree.retry}>{t("retry")}</Button>
        </EmptyState>
      ) : (
        <EmptyState title={t("noContent")} />
      )}
    </div>
  );
}

function Rows({
  rows,
  selectedPath,
  showsPaths,
  onOpen,
  actions,
}: {
  rows: FileTreeRow[];
  selectedPath?: string;
  showsPaths: boolean;
  onOpen(entry: FileMatch): void;
  actions?: FileRowActions;
}) {
  const { t } = useTranslation("agent");
  const changes = useFileChanges();
  const [renaming, setRenaming] = useState<{ path: string; name: string }>();
  const [focused, setFocused] = useState(0);
  const list = useRef<HTMLDivElement>(null);
  const virtualRows = useRef<VirtualRowsHandle>(null);
  const reachable = Math.min(focused, rows.length - 1);

  function moveByKey(event: KeyboardEvent) {
    if ((event.target as HTMLElement).dataset.row === undefined) return;
    const row = rows[reachable];
    const isFolder = row?.kind === "entry" && row.entry.kind === "dir" && !showsPaths;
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
    if (isFolder && event.key === (isOpen ? "ArrowLeft" : "ArrowRight")) onOpen(row.entry);
    else if (target === undefined || !rows[target]) return;
    else {
      setFocused(target);
      virtualRows.current?.scrollToIndex(target);
      requestAnimationFrame(() =>
        list.current?.querySelector<HTMLElement>(`[data-row="${target}"]`)?.focus(),
      );
    }
    event.preventDefault();
  }

  async function remove({ path, name, kind }: FileMatch) {
    const isSure = await askToConfirm({
      destructive: true,
      title: t("file:confirmDeleteTitle", { name }),
      description: t(
        kind === "dir" ? "file:confirmDeleteFolderDescription" : "file:confirmDeleteDescription",
      ),
      cancelLabel: t("file:common.cancel"),
      confirmLabel: t("file:common.confirmDelete"),
    });
    if (isSure && (await changes.remove(path))) actions?.onDeleted(path);
  }

  async function rename(path: string, name: string) {
    setRenaming(undefined);
    const newPath = await changes.rename(path, name);
    if (newPath !== undefined) actions?.onRenamed(path, newPath);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its rows are the controls, and share these keys
    <div ref={list} className="min-h-0 flex-1" onKeyDown={moveByKey}>
      <VirtualRows
        ref={virtualRows}
        rows={rows}
        rowKey={(row) => (row.kind === "entry" ? row.entry.path : `loading:${row.path}`)}
        rowHeight={ROW_HEIGHT_PX}
        exactHeight
        keptRows={[reachable]}
        fade
        role="tree"
        aria-label={t("file.listLabel")}
        className="pb-3"
      >
        {(row, index) => {
          const indent = { paddingLeft: row.depth * STEP_PX + 8 };
          if (row.kind === "loading")
            return (
              <div className="flex h-6 items-center" style={indent}>
                <Spinner size={12} />
              </div>
            );
          const { entry } = row;
          if (renaming?.path === entry.path)
            return (
              <div className="flex h-6 items-center" style={indent}>
                <InlineRename
                  value={renaming.name}
                  aria-label={t("file:rename")}
                  onValueChange={(name) => setRenaming({ ...renaming, name })}
                  onCancel={() => setRenaming(undefined)}
                  onCommit={() => void rename(entry.path, renaming.name)}
                />
              </div>
            );
          const isSelected = entry.path === selectedPath;
          return (
            <div
              className={classNames(
                "group/file hover-fade relative flex h-6 items-center rounded-sm",
                isSelected ? "bg-tint/8 font-medium" : "hover:bg-tint/5",
              )}
            >
              <button
                type="button"
                role="treeitem"
                data-row={index}
                aria-level={row.depth + 1}
                aria-selected={isSelected}
                aria-expanded={entry.kind === "dir" && !showsPaths ? row.expanded : undefined}
                tabIndex={index === reachable ? 0 : -1}
                onFocus={() => setFocused(index)}
                onClick={() => onOpen(entry)}
                className="flex h-full min-w-0 flex-1 items-center gap-1.5 rounded-sm pr-7 -outline-offset-2"
                style={indent}
              >
                <span className="grid size-3 shrink-0 place-items-center text-muted-foreground">
                  {entry.kind === "dir" && !showsPaths && (
                    <Icon
                      of={ChevronRight}
                      size={12}
                      className={classNames("transition-[rotate] duration-200", row.expanded && "rotate-90")}
                    />
                  )}
                </span>
                <Icon
                  of={entry.kind === "dir" ? (row.expanded ? FolderOpen : Folder) : fileIconFor(entry.name)}
                  size={14}
                  className="text-muted-foreground"
                />
                <TruncatedText tooltipSide="right">{showsPaths ? entry.path : entry.name}</TruncatedText>
              </button>
              {actions && (
                <span className="absolute right-1 flex opacity-0 focus-within:opacity-100 group-hover/file:opacity-100 has-data-popup-open:opacity-100">
                  <Menu
                    align="end"
                    trigger={
                      <IconButton
                        icon={Ellipsis}
                        size="2xs"
                        label={t("file:moreActions")}
                        tabIndex={index === reachable ? 0 : -1}
                      />
                    }
                  >
                    {actions.onAddToConversation && (
                      <MenuItem onSelect={() => actions.onAddToConversation?.(entry)}>
                        {t("file:addToConversation")}
                      </MenuItem>
                    )}
                    {entry.kind === "file" && (
                      <MenuItem onSelect={() => void changes.download(entry.path, entry.name)}>
                        {t("file:download")}
                      </MenuItem>
                    )}
                    <MenuItem onSelect={() => setRenaming({ path: entry.path, name: entry.name })}>
                      {t("file:rename")}
                    </MenuItem>
                    <MenuSeparator />
                    <MenuItem tone="destructive" onSelect={() => void remove(entry)}>
                      {t("file:delete")}
                    </MenuItem>
                  </Menu>
                </span>
              )}
            </div>
          );
        }}
      </VirtualRows>
    </div>
  );
}
