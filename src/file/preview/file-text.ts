import { useQuery } from "@tanstack/react-query";
import { useRef } from "react";
import { useTranslation } from "react-i18next";
import { FsUserFacingError } from "#service-client/file-system.ts";
import { useFileSystem } from "../file-system.ts";
import { fsQueryKeys } from "../query-keys.ts";
import type { PreviewProps } from "./preview-props.ts";

export interface FileText {
  /** Undefined while it loads, and when it can't be read. */
  text?: string;
  /** What the user is told in place of the text. */
  failure?: string;
  retry(): void;
}

/** The text of a stored file, or what an agent has written of it so far. */
export function useFileText(path: string, written?: PreviewProps["text"]): FileText {
  const { t } = useTranslation("file");
  const files = useFileSystem();
  // What the agent wrote, or the reader saw before he looked elsewhere, stays readable until the stored file is there.
  const last = useRef<string>(undefined);
  const writtenAt = useRef(0);
  if (written !== undefined) writtenAt.current = Date.now();
  const stored = useQuery({
    // Below the trees' key, so that whatever refreshes them refreshes this.
    queryKey: [...fsQueryKeys.root, "text", path, files.workspaceId],
    queryFn: () => files.readText(path),
    enabled: typeof written !== "string",
    retry: false,
    gcTime: 0,
  });
  last.current = (typeof written === "string" ? written : stored.data) ?? last.current;
  const retry = () => void stored.refetch();
  const { error, errorUpdatedAt } = stored;
  // A new file is missing until its agent has written it.
  if (error && errorUpdatedAt > writtenAt.current) {
    const failure = error instanceof FsUserFacingError ? t(error.i18nKey, error.params) : t("loadFailed");
    return { failure, retry };
  }
  return { text: last.current, retry };
}
