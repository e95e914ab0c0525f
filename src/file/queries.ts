/*
 * Hooks that search files and change them through `useFileSystem`. A search waits for a pause in
 * typing and is cached by query and workspace. Renaming, uploading and removing go through
 * `change`, which turns an error into a toast and after a success invalidates the cached folder
 * and searches. A download leaves the cache alone and handles its own errors.
 */
import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { toast } from "#ui/toast.tsx";
import { useFileSystem } from "./file-system.ts";
import { fsQueryKeys } from "./query-keys.ts";

const SEARCH_DELAY_MS = 250;

export function useFileSearch(text: string) {
  const files = useFileSystem();
  const query = useSettled(text.trim());
  return useQuery({
    // Another project's answers stay its own.
    queryKey: [...fsQueryKeys.search(query), files.workspaceId],
    queryFn: () => files.search(query),
    enabled: query !== "",
    retry: false,
    // Keeps the last answers in sight while those for the next query load.
    placeholderData: (previous) => previous,
  });
}

/**
 * Each new value clears the timer of the one before: with "a" and "ab" typed 100 ms apart, only
 * "ab" gets through, 250 ms after it was typed. The very first value counts at once.
 */
function useSettled(value: string): string {
  const [settled, setSettled] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), SEARCH_DELAY_MS);
    return () => clearTimeout(timer);
  }, [value]);
  return settled;
}

/** What a user can do to a file. Each answers whether it was done, and says so itself when it wasn't. */
export function useFileChanges() {
  const { t } = useTranslation("file");
  const files = useFileSystem();
  const queryClient = useQueryClient();

  async function change(failure: string, act: () => Promise<void>, path: string): Promise<boolean> {
    try {
      await act();
    } catch (error) {
      toast.error(failure, { description: getErrorMessage(error) });
      return false;
    }
    // Neither refresh is awaited, as the change itself is done by now. A rename stays in its
    // folder, so the parent of the old path is enough.
    void queryClient.invalidateQueries({ queryKey: fsQueryKeys.dir(parentOf(path)) });
    // The start of every search key, so it matches all cached searches.
    void queryClient.invalidateQueries({ queryKey: fsQueryKeys.searchRoot });
    return true;
  }

  return {
    /** Keeps the folder. Answers the new path if there is one. */
    async rename(path: string, newName: string): Promise<string | undefined> {
      const name = newName.trim();
      const folder = parentOf(path);
      // In the root there is no folder to put in front, and a slash alone would change the path:
      // `docs/a.txt` becomes `docs/b.txt`, but `a.txt` becomes `b.txt`.
      const target = folder ? `${folder}/${name}` : name;
      // An empty or unchanged name asks nothing of the file system and raises no toast.
      if (!name || target === path) return undefined;
      const isDone = await change(t("renameFailed"), () => files.rename(path, target), path);
      return isDone ? target : undefined;
    },
    /** Into the root, one after the other; what fails is told and holds up none of the others. */
    async upload(chosen: readonly File[]) {
      for (const file of chosen) {
        const { name } = file;
        const send = async () => files.upload?.(name, file);
        if (await change(t("uploadFailed", { name }), send, name))
          toast.success(t("uploadSuccess", { name }));
      }
    },
    remove: (path: string) => change(t("deleteFailed"), () => files.remove(path), path),
    async download(path: string, name: string) {
      try {
        const answer = files.download ? await files.download(path, name) : startDownload(path, name);
        // A canceled download gets no toast; `started` from the fallback counts as a success.
        if (answer === "saved") toast.success(t("downloadSaved", { name }));
        else if (answer !== "canceled") toast.success(t("downloadSuccess", { name }));
      } catch (error) {
        toast.error(t("downloadFailed"), { description: getErrorMessage(error) });
      }
    },
  };

  function startDownload(path: string, name: string): "started" {
    const link = document.createElement("a");
    // With `download` set, a click on the link saves a file of the same origin instead of opening
    // it.
    Object.assign(link, { href: files.rawUrl(path), download: name });
    link.click();
    return "started";
  }
}

function parentOf(path: string): string {
  // Slashes at the end go first, so `a/b/` gives `a`. A name without a folder gives "", which
  // stands for the root.
  return /^(.*)[/\\][^/\\]*$/.exec(path.replace(/[/\\]+$/, ""))?.[1] ?? "";
}
