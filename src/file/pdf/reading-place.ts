/*
 * Remembers where a document is being read and goes back there after each new layout. When a
 * layout is ready, the zoom and place in the caller's ref are restored first, and then scrolling
 * is followed to keep that ref up to date. The place lasts as long as the caller keeps the ref.
 */
import { useScrollCapability } from "@embedpdf/plugin-scroll/react";
import { useZoomCapability, type ZoomMode } from "@embedpdf/plugin-zoom/react";
import { type RefObject, useEffect } from "react";

export interface ReadingPlace {
  pageNumber: number;
  /** From the page's top, in its own units */
  y: number;
  zoom: ZoomMode | number;
}

/** Whoever reads a file while it is written anew, as reports are, goes on where he was. */
export function useReadingPlace(documentId: string, place: RefObject<ReadingPlace | undefined>): void {
  const { provides: scroll } = useScrollCapability();
  const { provides: zoom } = useZoomCapability();
  useEffect(() => {
    if (!scroll || !zoom) return;
    let stopFollowing: (() => void) | undefined;
    const stopWaiting = scroll.onLayoutReady(({ totalPages }) => {
      // A layout can be ready more than once, and without this each time would add another
      // listener.
      stopFollowing?.();
      const before = place.current;
      if (before) {
        zoom.forDocument(documentId).requestZoom(before.zoom);
        // The new version may be shorter: a place on page 12 of what is now 9 pages becomes page
        // 9, at the same height.
        scroll.forDocument(documentId).scrollToPage({
          pageNumber: Math.min(before.pageNumber, totalPages),
          pageCoordinates: { x: 0, y: before.y },
          behavior: "instant",
        });
      }
      stopFollowing = scroll.onScroll(({ metrics }) => {
        const [first] = metrics.pageVisibilityMetrics;
        const { zoomLevel } = zoom.forDocument(documentId).getState();
        if (first) place.current = { pageNumber: first.pageNumber, y: first.original.pageY, zoom: zoomLevel };
      });
    });
    return () => {
      stopWaiting();
      stopFollowing?.();
    };
  }, [documentId, place, scroll, zoom]);
}
