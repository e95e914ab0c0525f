import { FileQuestion } from "lucide-react";
import { type ReactNode, Suspense, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { CodeView } from "#rich-text/code/code-view.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { SkeletonRows } from "#ui/skeleton.tsx";
import { VirtualRows } from "#ui/virtual-rows.tsx";
import { classifyFileKind } from "../file-kinds.ts";
import { useFileText } from "./file-text.ts";
import { PreviewFrame, PreviewLoadError, type PreviewMode, PreviewModeToggle } from "./preview-frame.tsx";
import type { PreviewProps } from "./preview-props.ts";

/** Beyond this, colours would cost more than they tell, and only the lines in sight are drawn. */
const LARGE_TEXT_LETTERS = 1_500_000;

/**
 * A file that is a text, as numbered lines. Where it is more than that, `draw` shows what it means, and the user chooses
 * between the two.
 */
export function TextPreview({
  path,
  text: written,
  draw,
}: PreviewProps & {
  /** A function of the text alone, called once for each; null where the text isn't what its name says. */
  draw?: (text: string, file: { path: string; growing: boolean }) => ReactNode;
}) {
  const { t } = useTranslation("file");
  const [mode, setMode] = useState<PreviewMode>("preview");
  const { text, failure, retry } = useFileText(path, written);
  const growing = written !== undefined;
  const isBinary = text !== undefined && holdsBytes(text);
  const drawn = useMemo(
    () => (text === undefined || isBinary ? null : draw?.(text, { path, growing })),
    [text, isBinary, draw, path, growing],
  );

  if (failure !== undefined)
    return (
      <PreviewFrame path={path}>
        <PreviewLoadError message={failure} onRetry={retry} />
      </PreviewFrame>
    );
  if (text === undefined || isBinary)
    return (
      <PreviewFrame path={path}>
        {isBinary ? (
          <EmptyState icon={FileQuestion} title={t("unsupported")} className="m-auto" />
        ) : (
          <SkeletonRows className="p-4" />
        )}
      </PreviewFrame>
    );
  return (
    <PreviewFrame
      path={path}
      copyText={growing ? undefined : text}
      downloadable={!growing}
      start={drawn && <PreviewModeToggle mode={mode} onModeChange={setMode} />}
    >
      {drawn && mode === "preview" ? drawn : <Source path={path} text={text} growing={growing} />}
    </PreviewFrame>
  );
}

function Source({ path, text, growing }: { path: string; text: string; growing: boolean }) {
  const { t } = useTranslation("file");
  const { kind, language } = classifyFileKind(path);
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
          language={sourceLanguage(kind, language)}
          size="compact"
          textGrowing={growing}
        />
      </Suspense>
    </Following>
  );
}

/** By the highlighter's name; empty for texts without colours. */
function sourceLanguage(kind: string, language: string): string {
  if (kind === "markdown" || kind === "html") return kind;
  return kind === "text" || language === "plaintext" ? "" : language;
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
export function Following({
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

/** No text holds these; a single one may be a slip. */
function holdsBytes(text: string): boolean {
  return text.slice(0, 4096).split("\0").length > 2;
}
