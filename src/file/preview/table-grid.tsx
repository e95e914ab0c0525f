import { useVirtualizer } from "@tanstack/react-virtual";
import { type ReactNode, useMemo, useRef } from "react";
import { VirtualRows } from "#ui/virtual-rows.tsx";
import type { Table } from "./delimited-table.ts";

const ROW_HEIGHT_PX = 32;
/** A list looks at each of its entries, so it has fewer than the table has rows. */
const ROWS_PER_BLOCK = 10;
const NUMBER_WIDTH_PX = 56;
const LETTER_WIDTH_PX = 7;
/** Headers are bold, and often capitals. */
const HEADER_LETTER = 1.5;
const CELL_PADDING_PX = 16;
const MIN_COLUMN_PX = 64;
const MAX_COLUMN_PX = 320;
/** Enough rows to tell how wide a column has to be. */
const MEASURED_ROWS = 200;
/** More than anybody sees of a cell; a damaged table can have its whole text in one. */
const LONGEST_CELL = 1000;

/** Draws only the cells in sight: tables can be as wide as they are long. */
export function TableGrid({ table, label }: { table: Table; label: string }) {
  const { header, rows, cells } = table;
  const scroller = useRef<HTMLDivElement>(null);
  const widths = useMemo(() => columnWidths(table), [table]);
  const blocks = useMemo(
    () =>
      Array.from({ length: Math.ceil(rows.length / ROWS_PER_BLOCK) }, (_, block) => block * ROWS_PER_BLOCK),
    [rows],
  );
  const columns = useVirtualizer({
    horizontal: true,
    count: header.length,
    getScrollElement: () => scroller.current,
    estimateSize: (column) => widths[column] ?? MIN_COLUMN_PX,
    overscan: 3,
    scrollPaddingStart: NUMBER_WIDTH_PX,
  });
  const shown = columns.getVirtualItems();
  const width = columns.getTotalSize() + NUMBER_WIDTH_PX;

  const drawCells = (values: string[], role: "gridcell" | "columnheader") => (
    <>
      <div className="shrink-0" style={{ width: shown[0]?.start ?? 0 }} />
      {shown.map(({ index, size }) => {
        const value = values[index]?.slice(0, LONGEST_CELL) ?? "";
        const place = { role, "aria-colindex": index + 2 };
        return (
          <div
            key={index}
            {...place}
            title={value}
            className="shrink-0 truncate px-2"
            style={{ width: size }}
          >
            {value}
          </div>
        );
      })}
    </>
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: a table can't leave out the rows that are out of sight
    <div
      ref={scroller}
      role="grid"
      tabIndex={0}
      aria-label={label}
      aria-rowcount={rows.length + 1}
      aria-colcount={header.length + 1}
      className="min-h-0 flex-1 overflow-auto -outline-offset-2"
    >
      <Row index={0} width={width} className="sticky top-0 z-2 font-medium">
        {drawCells(header, "columnheader")}
      </Row>
      <VirtualRows
        rows={blocks}
        rowKey={(block) => block}
        rowHeight={(block) => Math.min(ROWS_PER_BLOCK, rows.length - block) * ROW_HEIGHT_PX}
        rowWidth={width}
        exactHeight
        overscan={2}
        scrollRef={scroller}
      >
        {(block) =>
          rows.slice(block, block + ROWS_PER_BLOCK).map((start, index) => (
            <Row key={start} index={block + index + 1} width={width}>
              {drawCells(cells(start), "gridcell")}
            </Row>
          ))
        }
      </VirtualRows>
    </div>
  );
}

/** The first is the header, which has no number. */
function Row({
  index,
  width,
  className = "",
  children,
}: {
  index: number;
  width: number;
  className?: string;
  children: ReactNode;
}) {
  const role = index === 0 ? {} : { role: "rowheader" };
  return (
    // biome-ignore lint/a11y/useSemanticElements: as above
    // biome-ignore lint/a11y/useFocusableInteractive: the grid has the focus
    <div
      role="row"
      aria-rowindex={index + 1}
      className={`flex h-8 items-center border-b bg-background text-sm ${className}`}
      style={{ width }}
    >
      <div
        {...role}
        className="sticky left-0 z-1 h-full shrink-0 content-center bg-background px-1.5 text-right text-muted-foreground text-xs tabular-nums"
        style={{ width: NUMBER_WIDTH_PX }}
      >
        {index || ""}
      </div>
      {children}
    </div>
  );
}

function columnWidths({ header, rows, cells }: Table): number[] {
  const letters = header.map((name) => name.length * HEADER_LETTER);
  for (const row of rows.slice(0, MEASURED_ROWS)) {
    cells(row).forEach((value, column) => {
      letters[column] = Math.max(letters[column] ?? 0, value.length);
    });
  }
  return letters.map((count) =>
    Math.min(MAX_COLUMN_PX, Math.max(MIN_COLUMN_PX, count * LETTER_WIDTH_PX + CELL_PADDING_PX)),
  );
}
