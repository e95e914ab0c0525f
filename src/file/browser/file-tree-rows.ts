import { useQueries } from "@tanstack/react-query";
import { useState } from "react";
import type { FileEntry } from "#bridge/desktop.ts";
import { useFileSystem } from "../file-system.ts";
import { fsQueryKeys } from "../query-keys.ts";

export type FileTreeRow =
  | { kind: "entry"; entry: FileEntry; depth: number; expanded: boolean }
  | { kind: "loading"; path: string; depth: number };

/** The folders that are open, as rows. A folder inside a closed one keeps its state. */
export function useFileTreeRows() {
  const files = useFileSystem();
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const folders = ["", ...expanded];
  const listings = useQueries({
    queries: folders.map((path) => ({
      queryKey: [...fsQueryKeys.dir(path), files.workspaceId],
      queryFn: () => files.list(path),
    })),
  });
  const entries = new Map(folders.map((path, index) => [path, listings[index]?.data]));
  const [root] = listings;
  return {
    status: root?.data ? "success" : (root?.status ?? "pending"),
    retry: () => root?.refetch(),
    rows: flattenFileTree(entries.get("") ?? [], expanded, entries),
    toggle: (path: string) =>
      setExpanded((open) => {
        const next = new Set(open);
        if (!next.delete(path)) next.add(path);
        return next;
      }),
    /** Opens the folder and all that it lies in. */
    reveal: (path: string) =>
      setExpanded(
        (open) =>
          new Set([
            ...open,
            ...path.split("/").map((_, depth, steps) => steps.slice(0, depth + 1).join("/")),
          ]),
      ),
  };
}

export function flattenFileTree(
  entries: readonly FileEntry[],
  expanded: ReadonlySet<string>,
  loaded: ReadonlyMap<string, readonly FileEntry[] | undefined>,
  depth = 0,
): FileTreeRow[] {
  return entries.flatMap((entry): FileTreeRow[] => {
    const isOpen = entry.kind === "dir" && expanded.has(entry.path);
    const row: FileTreeRow = { kind: "entry", entry, depth, expanded: isOpen };
    if (!isOpen) return [row];
    const inside = loaded.get(entry.path);
    return inside
      ? [row, ...flattenFileTree(inside, expanded, loaded, depth + 1)]
      : [row, { kind: "loading", path: entry.path, depth: depth + 1 }];
  });
}
