/** What a file is, by its name alone: how it is shown, how its text is coloured, and which icon stands for it. */
import {
  File,
  FileArchive,
  FileCode,
  FileImage,
  FileMusic,
  FileSpreadsheet,
  FileText,
  FileVideo,
  FlaskConical,
  type LucideIcon,
  NotebookText,
  Presentation,
} from "lucide-react";
import { pathName } from "#rich-text/path-name.ts";

export type FileCategory =
  | "pdf"
  | "text"
  | "code"
  | "doc"
  | "sheet"
  | "slide"
  | "markdown"
  | "html"
  | "web"
  | "video"
  | "audio"
  | "image"
  | "archive"
  | "pdb"
  | "notebook"
  | "binary";

/**
 * Endings in lower case, without a dot, parted by single spaces, because the lookup splits on a
 * space and lowers the name first. "code" is left out since its endings come from `LANGUAGES`; any
 * other new category must get an entry here to compile.
 */
const EXTENSIONS: Record<Exclude<FileCategory, "code">, string> = {
  pdf: "pdf",
  text: "txt text log csv tsv vcf bed gff gff3 gtf sam fasta fa fna faa ffn frn fas mfa fastq fq rst tex bib srt vtt env lock pem",
  doc: "doc docx odt rtf",
  sheet: "xls xlsx xlsm ods",
  slide: "ppt pptx odp",
  markdown: "md markdown mdx",
  html: "html htm",
  web: "url webloc",
  video: "mp4 m4v mov avi mkv webm",
  audio: "mp3 wav flac ogg m4a aac opus",
  image: "png jpg jpeg gif webp svg bmp ico avif",
  archive: "zip tar gz tgz bz2 xz 7z rar zst",
  pdb: "pdb ent pdbqt cif mmcif mcif mol sdf mol2 xyz gro mvsj",
  notebook: "ipynb",
  binary:
    "exe dll so dylib bin dat o a class jar pyc wasm sqlite db npy npz pkl pt h5 parquet ttf otf woff woff2",
};

/** By the highlighter's name of the language. */
const LANGUAGES: Record<string, string> = {
  typescript: "ts mts cts",
  tsx: "tsx",
  javascript: "js mjs cjs",
  jsx: "jsx",
  json: "json jsonl jsonc map geojson",
  bash: "sh bash zsh fish",
  diff: "diff patch",
  toml: "toml",
  ini: "ini cfg conf properties editorconfig gitconfig",
  dockerfile: "dockerfile",
  make: "make mk makefile",
  go: "go",
  rust: "rs",
  c: "c h",
  cpp: "cpp cc cxx hpp hh cu",
  css: "css scss less",
  python: "py pyi pyw",
  java: "java",
  sql: "sql",
  yaml: "yaml yml",
  xml: "xml xsl xsd plist",
  plaintext: "r jl rb php pl lua kt swift scala cs m f90 vue svelte gitignore bat ps1 ipy nf smk wdl",
};

/**
 * Turned round for lookup by ending. If an ending were listed twice, the later entry would win.
 */
const CATEGORIES = new Map<string, FileCategory>(
  Object.entries(EXTENSIONS).flatMap(([category, extensions]) =>
    extensions.split(" ").map((extension) => [extension, category as FileCategory]),
  ),
);
/**
 * Holds whole names as well, such as "makefile" and "gitignore", which `endingOf` yields for files
 * without an extension.
 */
const LANGUAGE_OF = new Map(
  Object.entries(LANGUAGES).flatMap(([language, extensions]) =>
    extensions.split(" ").map((extension) => [extension, language]),
  ),
);

/**
 * A category without an entry, as "binary" is, falls back to the plain `File` icon.
 */
const ICONS: Partial<Record<FileCategory, LucideIcon>> = {
  pdf: FileText,
  text: FileText,
  code: FileCode,
  doc: FileText,
  sheet: FileSpreadsheet,
  slide: Presentation,
  markdown: FileText,
  html: FileCode,
  web: FileCode,
  video: FileVideo,
  audio: FileMusic,
  image: FileImage,
  archive: FileArchive,
  pdb: FlaskConical,
  notebook: NotebookText,
};
/**
 * These are text by category but get the spreadsheet icon, so `fileIconFor` asks here first.
 */
const TABLES = new Set(["csv", "tsv"]);
const TEXT_CATEGORIES = new Set<FileCategory>(["text", "code", "markdown", "html"]);

/** Without its dot. A name that only begins with a dot has none. */
export function fileExtension(path: string): string {
  const name = pathName(path);
  const dot = name.lastIndexOf(".");
  // The last dot counts: "a.tar.gz" gives "gz". Position 0 is a leading dot and -1 no dot at all;
  // both give an empty string, as does a name that ends in its dot.
  return dot > 0 ? name.slice(dot + 1) : "";
}

/** A name that tells nothing is a text, as most such files are: who reads it finds out. */
export function fileCategoryOf(path: string): FileCategory {
  const ending = endingOf(path);
  // The categories come before the languages, so an ending listed in both would not be "code".
  return CATEGORIES.get(ending) ?? (LANGUAGE_OF.has(ending) ? "code" : "text");
}

export function classifyFileKind(path: string): { kind: FileCategory; language: string } {
  // The language is looked up apart from the category: "main.rs" gives "code" with "rust", while
  // "notes.md" gives "markdown" with "plaintext", as no language lists "md".
  return { kind: fileCategoryOf(path), language: LANGUAGE_OF.get(endingOf(path)) ?? "plaintext" };
}

export function isTextCategory(category: FileCategory): boolean {
  return TEXT_CATEGORIES.has(category);
}

export function fileIconFor(path: string): LucideIcon {
  return TABLES.has(endingOf(path)) ? FileSpreadsheet : (ICONS[fileCategoryOf(path)] ?? File);
}

/** "Makefile" and ".gitignore" say by their whole name what they are. */
function endingOf(path: string): string {
  // "Makefile" becomes "makefile" and ".env" becomes "env". Lowering the case also makes
  // "PHOTO.JPG" match "jpg".
  return (fileExtension(path) || pathName(path).replace(/^\./, "")).toLowerCase();
}
