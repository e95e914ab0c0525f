/*
 * Draws the bar and the room below it that previews share, and the notices that take a preview's
 * place. `NoPreview` and `PreviewNotice` bring the frame with them, whereas `PreviewLoadError` is
 * bare and has to be put into one by its caller. The mode toggle keeps no state: its caller holds
 * the mode and hands the toggle to the frame as `start`.
 */
import { Download, FileQuestion, FileX } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { CopyButton } from "#rich-text/code/copy-button.tsx";
import { pathName } from "#rich-text/path-name.ts";
import { Button } from "#ui/button.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import type { IconSource } from "#ui/icon.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { ToggleGroup } from "#ui/toggle-group.tsx";
import { fileExtension } from "../file-kinds.ts";
import { useFileChanges } from "../queries.ts";

/** What stands around every preview: a bar with what can be done to the file, and room for what it shows. */
export function PreviewFrame({
  path,
  start,
  copyText,
  downloadable = true,
  children,
}: {
  /**
   * Gives the bar its label when there is no `start`, such as CSV for a file ending in `.csv`, and
   * is what the download button asks for.
   */
  path: string;
  /** In place of the format's name. */
  start?: ReactNode;
  /**
   * Only undefined hides the copy button; an empty text still gets one.
   */
  copyText?: string;
  /**
   * `TextPreview` turns this off while the text is still being written.
   */
  downloadable?: boolean;
  /**
   * Stands directly in a flex column: a child with `flex-1` fills the room, one with `m-auto` sits
   * in its middle.
   */
  children: ReactNode;
}) {
  const { t } = useTranslation("file");
  // `download` catches its own errors and tells the outcome in a toast, so the click can drop its
  // promise.
  const { download } = useFileChanges();
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className="flex h-9 shrink-0 items-center gap-1 border-b px-3">
        {start || <span className="text-muted-foreground text-xs">{fileExtension(path).toUpperCase()}</span>}
        <span className="ml-auto" />
        {copyText !== undefined && <CopyButton text={copyText} label={t("copySource")} />}
        {downloadable && (
          <IconButton
            icon={Download}
            size="xs"
            label={t("download")}
            onClick={() => void download(path, pathName(path))}
          />
        )}
      </div>
      {children}
    </div>
  );
}

/**
 * `preview` shows what a `draw` made of the text, `source` its plain lines.
 */
export type PreviewMode = "preview" | "source";

export function PreviewModeToggle({
  mode,
  onModeChange,
}: {
  mode: PreviewMode;
  onModeChange(mode: PreviewMode): void;
}) {
  const { t } = useTranslation("file");
  return (
    <ToggleGroup
      aria-label={t("viewPreview")}
      value={mode}
      onValueChange={onModeChange}
      options={[
        { value: "preview", label: t("viewPreview") },
        { value: "source", label: t("viewSource") },
      ]}
    />
  );
}

/** Why a file doesn't show. Without a reason it may be gone. */
export function PreviewLoadError({ message, onRetry }: { message?: string; onRetry?(): void }) {
  const { t } = useTranslation("file");
  return (
    <EmptyState
      icon={FileX}
      title={<span className="whitespace-pre-line text-balance">{message ?? t("loadFailed")}</span>}
      className="m-auto"
    >
      {onRetry && <Button onClick={onRetry}>{t("retry")}</Button>}
    </EmptyState>
  );
}

/**
 * Also where `TextPreview` ends up when the first 4096 characters of a text hold two or more zero
 * characters.
 */
export function NoPreview({ path }: { path: string }) {
  const { t } = useTranslation("file");
  return <PreviewNotice path={path} icon={FileQuestion} title={t("unsupported")} />;
}

/** Says in the preview's place why there is none. */
export function PreviewNotice({ path, ...told }: { path: string; icon: IconSource; title: string }) {
  return (
    <PreviewFrame path={path}>
      <EmptyState {...told} className="m-auto" />
    </PreviewFrame>
  );
}
