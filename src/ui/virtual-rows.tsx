import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual";
import {
  type ReactNode,
  type Ref,
  type RefObject,
  useCallback,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { classNames } from "./class-names.ts";

export interface VirtualRowsHandle {
  scrollToIndex: (index: number, align?: "start" | "center" | "end" | "auto") => void;
}

/**
 * A list of any length that draws only the rows in sight. Rows may have any height: the estimate serves until they
 * have been drawn once.
 */
export function VirtualRows<Row>({
  rows,
  rowKey,
  rowHeight,
  rowWidth,
  exactHeight = false,
  overscan = 8,
  keptRows = [],
  fade = false,
  scrollRef,
  ref,
  role,
  "aria-label": ariaLabel,
  className,
  children,
}: {
  rows: readonly Row[];
  rowKey: (row: Row, index: number) => string | number;
  /** Estimated, in px */
  rowHeight: number | ((row: Row, index: number) => number);
  /** Of the widest, as CSS has it; a list that is narrower scrolls sideways */
  rowWidth?: number | string;
  /** The estimate is right, so no row needs measuring; a long list scrolls the lighter for it */
  exactHeight?: boolean;
  /** Rows drawn beyond either edge */
  overscan?: number;
  /** Rows that stay drawn wherever the list is scrolled, since they have the focus or get it by the Tab key */
  keptRows?: readonly number[];
  /** Softens the edges behind which there is more */
  fade?: boolean;
  /** The box that scrolls, where it is not this list itself */
  scrollRef?: RefObject<HTMLElement | null>;
  ref?: Ref<VirtualRowsHandle>;
  role?: "list" | "listbox" | "tree" | "group";
  "aria-label"?: string;
  className?: string;
  children: (row: Row, index: number) => ReactNode;
}) {
  const own = useRef<HTMLDivElement>(null);
  // A new one would have the places of all rows counted again, with every scrolled step.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a row says by itself what its key is
  const getItemKey = useCallback((index: number) => rowKey(rows[index] as Row, index), [rows]);
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => (scrollRef ?? own).current,
    estimateSize: (index) =>
      typeof rowHeight === "number" ? rowHeight : rowHeight(rows[index] as Row, index),
    getItemKey,
    overscan,
    rangeExtractor: (range) => {
      const drawn = new Set([...defaultRangeExtractor(range), ...keptRows.filter((index) => index in rows)]);
      return [...drawn].sort((one, other) => one - other);
    },
  });

  // A box around this list is there only after its first drawing, which therefore has no rows.
  const [, drawAgain] = useState(false);
  useEffect(() => drawAgain(scrollRef !== undefined), [scrollRef]);

  useImperativeHandle(ref, () => ({
    scrollToIndex: (index, align = "auto") => virtualizer.scrollToIndex(index, { align }),
  }));

  return (
    <div
      ref={own}
      className={classNames(
        !scrollRef && "h-full min-h-0 overflow-y-auto",
        !scrollRef && (rowWidth === undefined ? "overflow-x-hidden" : "overflow-x-auto"),
        fade && "fade-edges",
        className,
      )}
    >
      <div
        {...(role && { role, "aria-label": ariaLabel })}
        className="relative min-w-full"
        style={{ height: virtualizer.getTotalSize(), width: rowWidth }}
      >
        {virtualizer.getVirtualItems().map((item) => (
          <div
            key={item.key}
            ref={exactHeight ? undefined : virtualizer.measureElement}
            data-index={item.index}
            role={role && (role === "list" ? "listitem" : "presentation")}
            className="absolute top-0 left-0 w-full"
            style={{ transform: `translateY(${item.start}px)` }}
          >
            {children(rows[item.index] as Row, item.index)}
          </div>
        ))}
      </div>
    </div>
  );
}
