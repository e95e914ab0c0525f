import { classNames } from "#ui/class-names.ts";

type Point = [x: number, y: number];

/** A box on a page. Its corners are fractions of the page's width and height, from the top left. */
export interface PdfHighlight {
  /** Counted from 1. */
  page: number;
  bbox: [x0: number, y0: number, x1: number, y1: number] | [Point, Point];
}

export function PdfHighlightOverlay({
  highlights = [],
  pageIndex,
  width,
  height,
  highlightClassName,
}: {
  highlights?: PdfHighlight[];
  /** Counted from 0. */
  pageIndex: number;
  width: number;
  height: number;
  highlightClassName?: string;
}) {
  return highlights
    .filter(({ page }) => page - 1 === pageIndex)
    .map(({ bbox }) => {
      const [x0, y0, x1, y1] = bbox.flat() as [number, number, number, number];
      return (
        <div
          key={[x0, y0, x1, y1].join()}
          className={classNames("pointer-events-none absolute bg-[#ff0]/40", highlightClassName)}
          style={{ left: x0 * width, top: y0 * height, width: (x1 - x0) * width, height: (y1 - y0) * height }}
        />
      );
    });
}
