/*
 * Lays out the pages of one open PDF in a scrolling viewport and stacks the layers of each page.
 * The same `documentId` goes to the hooks and layers, which ties them to one document in the
 * plugins. Beside the drawing, the component gives its parent a handle for jumping to a page,
 * passes `place` on to `useReadingPlace` and lets the copy key work on the marked text.
 */
import { PagePointerProvider } from "@embedpdf/plugin-interaction-manager/react";
import { RenderLayer } from "@embedpdf/plugin-render/react";
import { Scroller, useScroll } from "@embedpdf/plugin-scroll/react";
import { SearchLayer } from "@embedpdf/plugin-search/react";
import { SelectionLayer } from "@embedpdf/plugin-selection/react";
import { TilingLayer } from "@embedpdf/plugin-tiling/react";
import { Viewport } from "@embedpdf/plugin-viewport/react";
import { type Ref, type RefObject, useImperativeHandle, useRef } from "react";
import { useCopyKey } from "./copy-key.ts";
import { type PdfHighlight, PdfHighlightOverlay } from "./pdf-highlights.tsx";
import { type ReadingPlace, useReadingPlace } from "./reading-place.ts";

export interface PdfPagesHandle {
  /** Counted from 1. */
  jumpToPage(page: number): void;
}

/** All pages in one column; only those near the screen are drawn. */
export function PDFViewerContent({
  documentId,
  place,
  highlights,
  highlightClassName,
  ref,
}: {
  documentId: string;
  /** Outlives the document, and is kept up to date. */
  place: RefObject<ReadingPlace | undefined>;
  highlights?: PdfHighlight[];
  highlightClassName?: string;
  ref?: Ref<PdfPagesHandle>;
}) {
  const { provides: scroll } = useScroll(documentId);
  useImperativeHandle(ref, () => ({
    // Does nothing as long as the scroll plugin has not provided its capability.
    jumpToPage: (pageNumber) => scroll?.scrollToPage({ pageNumber, behavior: "smooth" }),
  }));
  // Lets `useCopyKey` find out whether these pages are visible.
  const box = useRef<HTMLDivElement>(null);
  useReadingPlace(documentId, place);
  useCopyKey(documentId, box);
  return (
    <div ref={box} className="min-h-0 flex-1 bg-muted">
      <Viewport documentId={documentId}>
        <Scroller
          documentId={documentId}
          renderPage={({ pageIndex, width, height }) => {
            // Later layers lie above earlier ones. The two drawn ones let the pointer through, as
            // do the highlights, so that they don't stand in the way of selecting text.
            // `pageIndex` counts from 0 here, while highlights count pages from 1; the overlay
            // allows for that.
            const page = { documentId, pageIndex };
            return (
              <PagePointerProvider {...page} className="bg-paper shadow-sm">
                <RenderLayer {...page} className="pointer-events-none absolute inset-0" />
                <TilingLayer {...page} className="pointer-events-none absolute inset-0" />
                <SearchLayer {...page} className="absolute inset-0" />
                <SelectionLayer
                  {...page}
                  background="color-mix(in oklab, var(--color-primary) 20%, transparent)"
                />
                <PdfHighlightOverlay
                  pageIndex={pageIndex}
                  width={width}
                  height={height}
                  highlights={highlights}
                  highlightClassName={highlightClassName}
                />
              </PagePointerProvider>
            );
          }}
        />
      </Viewport>
    </div>
  );
}
