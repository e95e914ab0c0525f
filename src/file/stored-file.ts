import { useQuery } from "@tanstack/react-query";
import { useTranslation } from "react-i18next";
import { FileTooLargeError, FsUserFacingError } from "#service-client/file-system.ts";
import { useFileSystem } from "./file-system.ts";
import { fsQueryKeys } from "./query-keys.ts";

export interface StoredFile {
  /** Where it loads as it is now; another one once it has changed. Undefined until that is known. */
  url?: string;
  /** What the user is told in place of the file. */
  failure?: string;
  retry(): void;
}

/** For whoever loads a file by its address, and would choke on one that is gone or fills the memory. */
export function useStoredFile(path: string, mostBytes: number): StoredFile {
  const { t } = useTranslation("file");
  const files = useFileSystem();
  const version = useQuery({
    // Below the trees' key, so that whatever refreshes them refreshes this.
    queryKey: [...fsQueryKeys.root, "version", path, files.workspaceId],
    queryFn: () => versionOf(files.rawUrl(path), mostBytes),
    retry: false,
  });
  const retry = () => void version.refetch();
  const { error } = version;
  if (error) {
    return {
      failure: error instanceof FsUserFacingError ? t(error.i18nKey, error.params) : t("loadFailed"),
      retry,
    };
  }
  if (version.data === undefined) return { retry };
  const url = new URL(files.rawUrl(path), document.baseURI);
  url.searchParams.set("version", version.data);
  return { url: url.href, retry };
}

async function versionOf(url: string, mostBytes: number): Promise<string> {
  const answer = await fetch(url, { method: "HEAD" });
  if (!answer.ok) throw new Error(`${url} answered ${answer.status}`);
  const size = Number(answer.headers.get("content-length"));
  if (size === 0) throw new FsUserFacingError("empty", {});
  if (size > mostBytes) throw new FileTooLargeError(size, mostBytes);
  return answer.headers.get("etag") ?? "";
}
