import { useQueries, useQueryClient } from "@tanstack/react-query";
import { useMemo, useState } from "react";
import type { FileEntry } from "#bridge/desktop.ts";
import { useFileSystem } from "../file-system.ts";
import { fsQueryKeys } from "../query-keys.ts";

/** What was read a moment before a folder opens is still right. */
const FRESH_MS = 2000;

export type FileTreeRow =
  | { kind: "entry"; entry: FileEntry; depth: number; expanded: boolean }
  | { kind: "loading" | "unreadable"; path: string; depth: number };

type Listing = readonly FileEntry[] | "unreadable";

/** The folders that are open, as rows. A folder inside a closed one keeps its state. */
export function useFileTreeRows() {
  const files = useFileSystem();
  const queryClient = useQueryClient();
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const folders = ["", ...expanded];
  const listing = (path: string) => ({
    queryKey: [...fsQueryKeys.dir(path), files.workspaceId],
    queryFn: () => files.list(path),
    staleTime: FRESH_MS,
    // A disk says the same again.
    retry: false,
  });
  const listings = useQueries({ queries: folders.map(listing) });
  const entries = useSameWhileEqual(
    listings.map(({ data, isError }): Listing | undefined => data ?? (isError ? "unreadable" : undefined)),
  );
  const rows = useMemo(() => {
    const loaded = new Map(["", ...expanded].map((path, index) => [path, entries[index]]));
    const top = loaded.get("");
    return flattenFileTree(Array.isArray(top) ? top : [], expanded, loaded);
  }, [entries, expanded]);
  const [root] = listings;
  return {
    status: root?.data ? "success" : (root?.status ?? "pending"),
    retry: () => root?.refetch(),
    rows,
    toggle: (path: string) =>
      setExpanded((open) => {
        const next = new Set(open);
        if (!next.delete(path)) next.add(path);
        return next;
      }),
    /** Reads a folder that is likely to be opened next: thousands of files take their time. */
    prepare: (path: string) => void queryClient.prefetchQuery(listing(path)),
    /** A folder with another name is as open as before, and so is what lies in it. */
    followRename: (path: string, newPath: string) =>
      setExpanded(
        (open) =>
          new Set(
            [...open].map((each) =>
              each === path || each.startsWith(`${path}/`) ? newPath + each.slice(path.length) : each,
            ),
          ),
      ),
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

/** The last list again if the new one holds the same. */
function useSameWhileEqual<T>(list: T[]): T[] {
  const [known, setKnown] = useState(list);
  const isSame = known.length === list.length && known.every((item, index) => item === list[index]);
  if (!isSame) setKnown(list);
  return isSame ? known : list;
}

export function flattenFileTree(
  entries: readonly FileEntry[],
  expanded: ReadonlySet<string>,
  loaded: ReadonlyMap<string, Listing | undefined>,
): FileTreeRow[] {
  const rows: FileTreeRow[] = [];
  function add(entries: readonly FileEntry[], depth: number): void {
    for (const entry of entries) {
      const isOpen = entry.kind === "dir" && expanded.has(entry.path);
      rows.push({ kind: "entry", entry, depth, expanded: isOpen });
      if (!isOpen) continue;
      const inside = loaded.get(entry.path);
      if (Array.isArray(inside)) add(inside, depth + 1);
      else rows.push({ kind: inside ? "unreadable" : "loading", path: entry.path, depth: depth + 1 });
    }
  }
  add(entries, 0);
  return rows;
}
