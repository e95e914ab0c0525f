import { useQuery } from "@tanstack/react-query";
import { Download, FileQuestion } from "lucide-react";
import { type ReactNode, Suspense, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { CodeView } from "#rich-text/code/code-view.tsx";
import { CopyButton } from "#rich-text/code/copy-button.tsx";
import { Markdown } from "#rich-text/markdown/markdown.tsx";
import { pathName } from "#rich-text/path-name.ts";
import { FsUserFacingError } from "#service-client/file-system.ts";
import { Button } from "#ui/button.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { SkeletonRows } from "#ui/skeleton.tsx";
import { ToggleGroup } from "#ui/toggle-group.tsx";
import { VirtualRows } from "#ui/virtual-rows.tsx";
import { classifyFileKind, fileExtension } from "../file-kinds.ts";
import { useFileSystem } from "../file-system.ts";
import { useFileChanges } from "../queries.ts";
import { fsQueryKeys } from "../query-keys.ts";
import { parseDelimitedTable } from "./delimited-table.ts";
import { TableGrid } from "./table-grid.tsx";

/** Beyond this, colours would cost more than they tell, and only the lines in sight are drawn. */
const LARGE_TEXT_LETTERS = 1_500_000;
const MAX_TABLE_LETTERS = 50_000_000;
const TABLES = new Set(["csv", "tsv"]);

/** A file as suits its kind. `text` is what an agent has written of it so far. */
export function FilePreview({ path, text }: { path: string; text?: string }) {
  const { t } = useTranslation("file");
  const { kind } = classifyFileKind(path);
  if (kind === "image") return <ImagePreview path={path} />;
  if (["markdown", "html", "code", "text"].includes(kind)) return <TextPreview path={path} written={text} />;
  return (
    <PreviewFrame path={path}>
      <EmptyState icon={FileQuestion} title={t("unsupported")} className="m-auto" />
    </PreviewFrame>
  );
}

function ImagePreview({ path }: { path: string }) {
  const { t } = useTranslation("file");
  const files = useFileSystem();
  const [isDamaged, setDamaged] = useState(false);
  return (
    <PreviewFrame path={path}>
      {isDamaged ? (
        <EmptyState icon={FileQuestion} title={t("loadFailed")} className="m-auto" />
      ) : (
        <div className="flex flex-1 overflow-auto p-4">
          <img
            src={files.rawUrl(path)}
            alt={pathName(path)}
            onError={() => setDamaged(true)}
            className="m-auto max-w-full"
          />
        </div>
      )}
    </PreviewFrame>
  );
}

function TextPreview({ path, written }: { path: string; written?: string }) {
  const { t } = useTranslation("file");
  const files = useFileSystem();
  const [mode, setMode] = useState<"preview" | "source">("preview");
  // What the agent wrote stays readable until the stored file is there.
  const lastWritten = useRef(written);
  if (written !== undefined) lastWritten.current = written;
  const isWriting = written !== undefined;
  const stored = useQuery({
    // Below the trees' key, so that whatever refreshes them refreshes this.
    queryKey: [...fsQueryKeys.root, "text", path, files.workspaceId],
    queryFn: () => files.readText(path),
    enabled: !isWriting,
    retry: false,
    gcTime: 0,
  });
  const text = written ?? stored.data ?? (stored.isPending ? lastWritten.current : undefined);

  if (stored.error && !isWriting) {
    const { error } = stored;
    const reason = error instanceof FsUserFacingError ? t(error.i18nKey, error.params) : t("loadFailed");
    return (
      <PreviewFrame path={path}>
        <EmptyState title={<span className="whitespace-pre-line">{reason}</span>} className="m-auto">
          <Button onClick={() => stored.refetch()}>{t("retry")}</Button>
        </EmptyState>
      </PreviewFrame>
    );
  }
  if (text === undefined)
    return (
      <PreviewFrame path={path}>
        <SkeletonRows className="p-4" />
      </PreviewFrame>
    );
  if (isBinary(text))
    return (
      <PreviewFrame path={path}>
        <EmptyState icon={FileQuestion} title={t("unsupported")} className="m-auto" />
      </PreviewFrame>
    );

  const { kind, language } = classifyFileKind(path);
  const isTable = TABLES.has(fileExtension(path).toLowerCase()) && text.length < MAX_TABLE_LETTERS;
  const hasPreview = !isWriting && (kind === "markdown" || kind === "html" || isTable);
  const source = (
    <Source text={text} language={kind === "text" ? "plaintext" : language} growing={isWriting} />
  );
  return (
    <PreviewFrame
      path={path}
      copyText={isWriting ? undefined : text}
      start={
        hasPreview && (
          <ToggleGroup
            aria-label={t("viewPreview")}
            value={mode}
            onValueChange={setMode}
            options={[
              { value: "preview", label: t("viewPreview") },
              { value: "source", label: t("viewSource") },
            ]}
          />
        )
      }
    >
      {kind === "markdown" && mode === "preview" ? (
        <Following growing={isWriting} className="px-6 py-4">
          <Markdown text={text} incremental textGrowing={isWriting} />
        </Following>
      ) : !hasPreview || mode === "source" ? (
        source
      ) : kind === "html" ? (
        // Its scripts run, but as a stranger: neither files nor the program answer them.
        <iframe
          title="html preview"
          srcDoc={text}
          sandbox="allow-scripts"
          referrerPolicy="no-referrer"
          className="size-full flex-1 bg-white"
        />
      ) : (
        <TablePreview text={text} label={pathName(path)} source={source} />
      )}
    </PreviewFrame>
  );
}

function TablePreview({ text, label, source }: { text: string; label: string; source: ReactNode }) {
  const table = useMemo(() => parseDelimitedTable(text), [text]);
  return table.header.length < 2 ? source : <TableGrid table={table} label={label} />;
}

function Source({ text, language, growing }: { text: string; language: string; growing: boolean }) {
  const { t } = useTranslation("file");
  if (text.length > LARGE_TEXT_LETTERS)
    return (
      <>
        <p className="border-b bg-muted px-4 py-1.5 text-muted-foreground text-xs">{t("largeSyntaxOff")}</p>
        <PlainLines text={text} />
      </>
    );
  return (
    <Following growing={growing} className="bg-code py-2">
      <Suspense fallback={<SkeletonRows className="px-4" />}>
        <CodeView
          code={text}
          language={language === "plaintext" ? "" : language}
          size="compact"
          textGrowing={growing}
        />
      </Suspense>
    </Following>
  );
}

function PlainLines({ text }: { text: string }) {
  const lines = useMemo(() => text.split(/\r?\n/), [text]);
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <div ref={scroller} className="min-h-0 flex-1 overflow-auto bg-code py-2 font-mono text-xs leading-5">
      <VirtualRows
        rows={lines}
        rowKey={(_, index) => index}
        rowHeight={20}
        exactHeight
        overscan={30}
        scrollRef={scroller}
      >
        {(line, index) => (
          <div className="flex h-5 whitespace-pre">
            <span className="w-16 shrink-0 select-none pr-4 text-right text-muted-foreground tabular-nums">
              {index + 1}
            </span>
            {line}
          </div>
        )}
      </VirtualRows>
    </div>
  );
}

/** Scrolls along with a growing text for as long as the reader is at its end. */
function Following({
  growing,
  className,
  children,
}: {
  growing: boolean;
  className: string;
  children: ReactNode;
}) {
  // Reversed, a box keeps its end in sight by itself; the content stands in its usual order inside.
  return (
    <div className={`flex min-h-0 flex-1 overflow-auto ${growing ? "flex-col-reverse" : "flex-col"}`}>
      <div className={className}>{children}</div>
      {growing && <div className="flex-1" />}
    </div>
  );
}

function PreviewFrame({
  path,
  start,
  copyText,
  children,
}: {
  path: string;
  start?: ReactNode;
  copyText?: string;
  children: ReactNode;
}) {
  const { t } = useTranslation("file");
  const { download } = useFileChanges();
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className="flex h-9 shrink-0 items-center gap-1 border-b px-3">
        {start || <span className="text-muted-foreground text-xs">{fileExtension(path).toUpperCase()}</span>}
        <span className="ml-auto" />
        {copyText !== undefined && <CopyButton text={copyText} label={t("copySource")} />}
        <IconButton
          icon={Download}
          size="xs"
          label={t("download")}
          onClick={() => void download(path, pathName(path))}
        />
      </div>
      {children}
    </div>
  );
}

/** No text holds these; a single one may be a slip. */
function isBinary(text: string): boolean {
  return text.slice(0, 4096).split("\0").length > 2;
}
