/*
 * Chooses the component that draws a file, by nothing but its path. The extension is asked first,
 * then the kind the classifier gives, then the plug-ins' viewers for that kind; what none of them
 * knows gets `NoPreview`. The order matters, as a plug-in's viewer is reached only where both
 * built-in tables have no entry.
 */
import type { ComponentType } from "react";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import { classifyFileKind, type FileCategory, fileExtension } from "../file-kinds.ts";
import { StructurePreview } from "../structure/structure-preview.tsx";
import { BIO_TABLE_FORMATS } from "./delimited-table.ts";
import { FastaPreview } from "./fasta-preview.tsx";
import { HtmlPreview } from "./html-preview.tsx";
import { ImagePreview } from "./image-preview.tsx";
import { MarkdownPreview } from "./markdown-preview.tsx";
import { PdfPreview } from "./pdf-preview.tsx";
import { PluginPreview } from "./plugin-preview.tsx";
import { NoPreview } from "./preview-frame.tsx";
import type { PreviewProps } from "./preview-props.ts";
import { TablePreview } from "./table-preview.tsx";
import { TextPreview } from "./text-preview.tsx";

/**
 * Keys must be in lower case, because the extension is lowered before the lookup: `reads.FASTA` is
 * found under `fasta`, whatever its kind.
 */
const BY_EXTENSION: Record<string, ComponentType<PreviewProps>> = Object.fromEntries([
  ...["csv", "tsv", ...Object.keys(BIO_TABLE_FORMATS)].map((extension) => [extension, TablePreview]),
  ...["fasta", "fa", "fna", "faa", "ffn", "frn", "fas", "mfa"].map((extension) => [extension, FastaPreview]),
]);

/** Plug-ins add to these and replace none. */
const BY_KIND: Partial<Record<FileCategory, ComponentType<PreviewProps>>> = {
  markdown: MarkdownPreview,
  html: HtmlPreview,
  code: TextPreview,
  text: TextPreview,
  image: ImagePreview,
  pdf: PdfPreview,
  pdb: StructurePreview,
};

/** A file as suits its kind. */
export function FilePreview(props: PreviewProps) {
  const { kind } = classifyFileKind(props.path);
  const Preview = BY_EXTENSION[fileExtension(props.path).toLowerCase()] ?? BY_KIND[kind];
  if (Preview) return <Preview {...props} />;
  const viewer = pluginUiRegistry.byKey("fileViewer", kind);
  // A plug-in's viewer is handed the path alone, without the other props.
  if (viewer) return <PluginPreview viewer={viewer} path={props.path} />;
  return <NoPreview path={props.path} />;
}
