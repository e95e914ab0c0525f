/*
 * Shows one list of rows from two sources: the folder tree, or the hits of a search once the field
 * holds more than blanks. Both are brought into the same row shape, so `FileRows` draws either.
 * What a click does depends on the source: files go to the parent, folders fold in the tree, and a
 * folder among the hits ends the search and is revealed in the tree.
 */
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#ui/button.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { SearchField } from "#ui/search-field.tsx";
import { SkeletonRows } from "#ui/skeleton.tsx";
import { useFileSearch } from "../queries.ts";
import { type FileRowActions, FileRows } from "./file-rows.tsx";
import { type FileTreeRow, useFileTreeRows } from "./file-tree-rows.ts";
import { UploadButton } from "./upload-button.tsx";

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
  const box = useRef<HTMLDivElement>(null);
  const tree = useFileTreeRows();
  const found = useFileSearch(search);
  // Blanks alone are no search: "  " leaves the tree in place.
  const isSearching = search.trim() !== "";
  // Hits lie flat, at depth 0 and unexpanded, whatever folder they come from.
  const rows = isSearching
    ? (found.data ?? []).map((entry): FileTreeRow => ({ kind: "entry", entry, depth: 0, expanded: false }))
    : tree.rows;

  // Rows take precedence: while there are some, neither loading nor an error replaces them. Only
  // an empty list asks why it is empty, first of the search and then of the tree's status.
  return (
    <div ref={box} className="flex min-h-0 flex-1 flex-col gap-1.5">
      <div className="flex shrink-0 items-center gap-1">
        <SearchField
          value={search}
          onValueChange={setSearch}
          placeholder={t("searchPlaceholder")}
          aria-label={t("searchPlaceholder")}
          className="flex-1"
          onKeyDown={(event) => {
            if (event.key !== "ArrowDown") return;
            event.preventDefault();
            // One row has tabindex 0, the one that Tab would reach, and the arrow leads there from
            // the field. With no rows nothing is found and the focus stays.
            box.current?.querySelector<HTMLElement>("[role=treeitem][tabindex='0']")?.focus();
          }}
        />
        <UploadButton />
      </div>
      {rows.length > 0 ? (
        <FileRows
          rows={rows}
          selectedPath={selectedPath}
          showsPaths={isSearching}
          onNearFolder={tree.prepare}
          onOpen={(entry) => {
            if (entry.kind === "file") return onSelectFile(entry.path);
            if (!isSearching) return tree.toggle(entry.path);
            // A folder that was found shows what is in it.
            tree.reveal(entry.path);
            // Back to the tree, as the folder's content isn't among the hits.
            setSearch("");
          }}
          actions={
            actions && {
              ...actions,
              // Stands behind the spread so that it replaces the caller's handler, which it still
              // calls once the tree has followed the new path.
              onRenamed(path, newPath) {
                tree.followRename(path, newPath);
                actions.onRenamed(path, newPath);
              },
            }
          }
        />
      ) : isSearching ? (
        <EmptyState title={t(found.isFetching || found.isPending ? "searching" : "noMatch")} />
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
