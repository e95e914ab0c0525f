import type { FileEntry, FileMatch } from "#bridge/desktop.ts";

/** How file trees and previews reach the files below one folder. Paths are relative to it. */
export interface FileSystemProvider {
  /** Absent where the files belong to no project or conversation. */
  workspaceId?: string;
  list(path: string): Promise<FileEntry[]>;
  search(query: string): Promise<FileMatch[]>;
  readText(path: string): Promise<string>;
  /** Where a page loads the file's bytes. */
  rawUrl(path: string): string;
  rename(from: string, to: string): Promise<void>;
  /** A folder goes with everything in it. */
  remove(path: string): Promise<void>;
  write?(path: string, text: string): Promise<void>;
  mkdir?(path: string): Promise<void>;
  /** Lets the user choose where to put a copy. */
  download?(path: string, name: string): Promise<"saved" | "canceled">;
  upload?(path: string, file: File): Promise<void>;
}

/** A failure that the page can explain, by a key of the namespace "file". */
export class FsUserFacingError extends Error {
  readonly i18nKey: string;
  readonly params: Record<string, string>;

  constructor(i18nKey: string, params: Record<string, string>) {
    super(`${i18nKey} ${JSON.stringify(params)}`);
    this.i18nKey = i18nKey;
    this.params = params;
  }
}

export class FileTooLargeError extends FsUserFacingError {
  constructor(bytes: number, limit: number) {
    super("tooLargeToPreview", { size: inMebibytes(bytes), limit: inMebibytes(limit) });
  }
}

function inMebibytes(bytes: number): string {
  return `${Math.ceil(bytes / 2 ** 20)} MB`;
}
