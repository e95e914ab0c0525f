/** What the agents' tools can read. */
const UPLOAD_EXTENSIONS = [
  ".jpg",
  ".jpeg",
  ".png",
  ".gif",
  ".bmp",
  ".webp",
  ".svg",
  ".pdf",
  ".doc",
  ".docx",
  ".pptx",
  ".xlsx",
  ".odt",
  ".odp",
  ".ods",
  ".txt",
  ".md",
  ".json",
  ".xml",
  ".csv",
  ".log",
  ".js",
  ".ts",
  ".jsx",
  ".tsx",
  ".html",
  ".css",
  ".scss",
  ".py",
  ".java",
  ".cpp",
  ".c",
  ".h",
  ".go",
  ".rs",
  ".yml",
  ".yaml",
  ".toml",
  ".ini",
  ".conf",
  ".config",
];

/** For a file dialog. */
export const UPLOAD_ACCEPT = UPLOAD_EXTENSIONS.join(",");

/**
 * Goes by the end of the name alone, whatever its case: "Scan.PDF" passes, "archive.tar.gz" and
 * "Makefile" don't. The content isn't looked at, so a renamed file passes too.
 */
export function isUploadableFile(name: string): boolean {
  return UPLOAD_EXTENSIONS.some((extension) => name.toLowerCase().endsWith(extension));
}
