import { File } from "lucide-react";
import { type ReactNode, Suspense, useCallback, useState } from "react";
import { useTranslation } from "react-i18next";
import { CodeView } from "#rich-text/code/code-view.tsx";
import { SkeletonRows } from "#ui/skeleton.tsx";
import { classifyFileKind } from "../file-kinds.ts";
import { useFileText } from "./file-text.ts";
import { type SlicedWork, useSlicedWork } from "./in-slices.ts";
import { LongText } from "./long-text.tsx";
import {
  NoPreview,
  PreviewFrame,
  PreviewLoadError,
  type PreviewMode,
  PreviewModeToggle,
  PreviewNotice,
} from "./preview-frame.tsx";
import type { PreviewProps } from "./preview-props.ts";

/** Beyond this, colours would cost more than they tell. */
const MAX_COLOURED_LETTERS = 1_500_000;
/** Beyond this, only the lines in sight are drawn. */
const LONG_TEXT_LETTERS = 200_000;

/** What a text means beyond its letters; null where it isn't what its name says. */
export type DrawText = (
  text: string,
  file: { path: string; growing: boolean },
) => SlicedWork<ReactNode> | ReactNode;

/**
 * A file that is a text, as numbered lines. Where it is more than that, `draw` shows what it means, and the user chooses
 * between the two.
 */
export function TextPreview({ path, text: written, draw }: PreviewProps & { draw?: DrawText }) {
  const { t } = useTranslation("file");
  const [mode, setMode] = useState<PreviewMode>("preview");
  const { text, failure, retry } = useFileText(path, written);
  const growing = typeof written === "string";
  const isBinary = text !== undefined && holdsBytes(text);
  const drawn = useSlicedWork(
    useCallback(
      function* (): SlicedWork<ReactNode> {
        if (text === undefined || isBinary || !draw) return null;
        const drawing = draw(text, { path, growing });
        return isSliced(drawing) ? yield* drawing : drawing;
      },
      [text, isBinary, draw, path, growing],
    ),
  );

  if (failure !== undefined)
    return (
      <PreviewFrame path={path}>
        <PreviewLoadError message={failure} onRetry={retry} />
      </PreviewFrame>
    );
  if (isBinary) return <NoPreview path={path} />;
  if (text === "" && !growing) return <PreviewNotice path={path} icon={File} title={t("empty")} />;
  if (text === undefined || drawn === undefined)
    return (
      <PreviewFrame path={path}>
        <SkeletonRows className="p-4" />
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

function isSliced(drawing: ReturnType<DrawText>): drawing is SlicedWork<ReactNode> {
  return typeof drawing === "object" && drawing !== null && "next" in drawing;
}

function Source({ path, text, growing }: { path: string; text: string; growing: boolean }) {
  const { t } = useTranslation("file");
  const { kind, language: name } = classifyFileKind(path);
  const language = sourceLanguage(kind, name);
  if (text.length > MAX_COLOURED_LETTERS)
    return (
      <>
        <p className="border-b bg-muted px-4 py-1.5 text-muted-foreground text-xs">{t("largeSyntaxOff")}</p>
        <LongText text={text} />
      </>
    );
  if (text.length > LONG_TEXT_LETTERS && !growing) return <LongText text={text} language={language} />;
  return (
    <Following growing={growing} className="min-w-fit bg-code py-2">
      <Suspense fallback={<SkeletonRows className="px-4" />}>
        <CodeView code={text} language={language} size="compact" textGrowing={growing} />
      </Suspense>
    </Following>
  );
}

/** By the highlighter's name; empty for texts without colours. */
function sourceLanguage(kind: string, language: string): string {
  if (kind === "markdown" || kind === "html") return kind;
  return kind === "text" || language === "plaintext" ? "" : language;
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
      <div className={`${growing ? "" : "flex-1"} ${className}`}>{children}</div>
      {growing && <div className="flex-1" />}
    </div>
  );
}

/** No text holds these; a single one may be a slip. */
function holdsBytes(text: string): boolean {
  return text.slice(0, 4096).split("\0").length > 2;
}
