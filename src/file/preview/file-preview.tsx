import { FileQuestion } from "lucide-react";
import type { ComponentType } from "react";
import { useTranslation } from "react-i18next";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import { EmptyState } from "#ui/empty-state.tsx";
import { classifyFileKind, type FileCategory, fileExtension } from "../file-kinds.ts";
import { HtmlPreview } from "./html-preview.tsx";
import { ImagePreview } from "./image-preview.tsx";
import { MarkdownPreview } from "./markdown-preview.tsx";
import { PluginPreview } from "./plugin-preview.tsx";
import { PreviewFrame } from "./preview-frame.tsx";
import type { PreviewProps } from "./preview-props.ts";
import { TablePreview } from "./table-preview.tsx";
import { TextPreview } from "./text-preview.tsx";

const BY_EXTENSION: Record<string, ComponentType<PreviewProps>> = {
  csv: TablePreview,
  tsv: TablePreview,
};

/** Plug-ins add to these and replace none. */
const BY_KIND: Partial<Record<FileCategory, ComponentType<PreviewProps>>> = {
  markdown: MarkdownPreview,
  html: HtmlPreview,
  code: TextPreview,
  text: TextPreview,
  image: ImagePreview,
};

/** A file as suits its kind. */
export function FilePreview(props: PreviewProps) {
  const { kind } = classifyFileKind(props.path);
  const Preview = BY_EXTENSION[fileExtension(props.path).toLowerCase()] ?? BY_KIND[kind];
  if (Preview) return <Preview {...props} />;
  const viewer = pluginUiRegistry.byKey("fileViewer", kind);
  if (viewer) return <PluginPreview viewer={viewer} path={props.path} />;
  return <NoPreview path={props.path} />;
}

export function NoPreview({ path }: { path: string }) {
  const { t } = useTranslation("file");
  return (
    <PreviewFrame path={path}>
      <EmptyState icon={FileQuestion} title={t("unsupported")} className="m-auto" />
    </PreviewFrame>
  );
}
