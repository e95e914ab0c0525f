import { createContext, use } from "react";
import type { FileSystemProvider } from "#service-client/file-system.ts";

const FileSystemContext = createContext<FileSystemProvider | null>(null);

/** All trees and previews inside show the files of its `value`. */
export const FileSystemScope = FileSystemContext.Provider;

export function useFileSystem(): FileSystemProvider {
  const files = use(FileSystemContext);
  if (!files) throw new Error("Files show only inside a <FileSystemScope>");
  return files;
}
