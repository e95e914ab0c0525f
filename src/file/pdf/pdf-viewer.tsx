/*
 * Shows one PDF from a URL by bringing together an engine, a list of plug-ins and the page view.
 * Until the engine exists and the document has loaded, a skeleton stands in; a document in error
 * gives way to the caller's `failure` node. The toolbar and the pages find their document by one
 * constant id, the same that the plug-in list gives to the file it opens. Two refs are held here:
 * one carries a caller's page jump to the pages, the other keeps the reading place.
 */
import { createPluginRegistration } from "@embedpdf/core";
import { EmbedPDF } from "@embedpdf/core/react";
import { DocumentManagerPluginPackage } from "@embedpdf/plugin-document-manager/react";
import { FullscreenPluginPackage } from "@embedpdf/plugin-fullscreen/react";
import { InteractionManagerPluginPackage } from "@embedpdf/plugin-interaction-manager/react";
import { RenderPluginPackage } from "@embedpdf/plugin-render/react";
import { ScrollPluginPackage } from "@embedpdf/plugin-scroll/react";
import { SearchPluginPackage } from "@embedpdf/plugin-search/react";
import { SelectionPluginPackage } from "@embedpdf/plugin-selection/react";
import { TilingPluginPackage } from "@embedpdf/plugin-tiling/react";
import { ViewportPluginPackage } from "@embedpdf/plugin-viewport/react";
import { ZoomMode, ZoomPluginPackage } from "@embedpdf/plugin-zoom/react";
import { type ReactNode, type Ref, useImperativeHandle, useMemo, useRef } from "react";
import { classNames } from "#ui/class-names.ts";
import { SkeletonRows } from "#ui/skeleton.tsx";
import { usePdfEngine } from "./pdf-engine.ts";
import type { PdfHighlight } from "./pdf-highlights.tsx";
import { PDFViewerContent, type PdfPagesHandle } from "./pdf-pages.tsx";
import { PdfToolbar } from "./pdf-toolbar.tsx";
import type { ReadingPlace } from "./reading-place.ts";

/**
 * One id does for any file, since a plug-in list opens a single document. The toolbar and the
 * pages must be given this same id, or they would look for a document that the list didn't open.
 */
const PDF_DOCUMENT_ID = "pdf-viewer";

export interface PdfViewerHandle {
  /** Counted from 1. */
  onJumpToPage(page: number): void;
}

export interface PdfViewerProps {
  fileUrl: string;
  highlights?: PdfHighlight[];
  className?: string;
  highlightClassName?: string;
  assetPrefix?: string;
  /** Stands in the place of a file that can't be read. */
  failure: ReactNode;
  ref?: Ref<PdfViewerHandle>;
}

/** One PDF file: its pages, and above them search, page, zoom and full screen. */
export default function PDFViewer({
  fileUrl,
  highlights,
  className,
  highlightClassName,
  assetPrefix,
  failure,
  ref,
}: PdfViewerProps) {
  const engine = usePdfEngine(assetPrefix);
  const pages = useRef<PdfPagesHandle>(null);
  // Held above `EmbedPDF`, so that it outlasts the pages, which are unmounted whenever the
  // document isn't loaded. As a ref it can change with every scroll without a new render.
  const place = useRef<ReadingPlace>(undefined);
  // `pages.current` is looked up at the time of the call, so the handle works however often the
  // pages are mounted anew. A jump asked for before they are there is dropped without an error.
  useImperativeHandle(ref, () => ({ onJumpToPage: (page) => pages.current?.jumpToPage(page) }));
  // Another list is another viewer, so that each file has its own.
  const plugins = useMemo(() => pluginsFor(fileUrl), [fileUrl]);
  const placeholder = <SkeletonRows className={classNames("w-full p-4", className)} />;
  // This return has to stay below the hooks, which must run in the same order with and without an
  // engine.
  if (!engine) return placeholder;
  return (
    <div className={classNames("flex min-h-0 flex-1 select-none flex-col", className)}>
      <EmbedPDF engine={engine} plugins={plugins}>
        {({ activeDocument }) => {
          if (activeDocument?.status === "error")
            return <div className="flex size-full flex-col">{failure}</div>;
          // No active document at all counts as loading too, so the error case has to be told
          // apart before this.
          if (activeDocument?.status !== "loaded") return placeholder;
          return (
            <div className="flex size-full flex-col bg-background">
              <PdfToolbar documentId={PDF_DOCUMENT_ID} />
              <PDFViewerContent
                ref={pages}
                documentId={PDF_DOCUMENT_ID}
                place={place}
                highlights={highlights}
                highlightClassName={highlightClassName}
              />
            </div>
          );
        }}
      </EmbedPDF>
    </div>
  );
}

/**
 * The file is the document manager's initial document, so nothing has to open it later. Each call
 * gives a new list, which is why the caller has to memoise it by URL.
 */
function pluginsFor(url: string) {
  return [
    createPluginRegistration(DocumentManagerPluginPackage, {
      initialDocuments: [{ url, documentId: PDF_DOCUMENT_ID }],
    }),
    createPluginRegistration(ViewportPluginPackage),
    createPluginRegistration(TilingPluginPackage, { tileSize: 768, overlapPx: 2.5, extraRings: 0 }),
    createPluginRegistration(InteractionManagerPluginPackage),
    createPluginRegistration(ScrollPluginPackage),
    // Nothing is saved by packing a picture that is shown at once.
    createPluginRegistration(RenderPluginPackage, { defaultImageType: "image/bmp" }),
    createPluginRegistration(SearchPluginPackage, { flags: [] }),
    createPluginRegistration(SelectionPluginPackage),
    createPluginRegistration(ZoomPluginPackage, { defaultZoomLevel: ZoomMode.FitWidth }),
    createPluginRegistration(FullscreenPluginPackage),
  ];
}
