import { useRef } from "react";
import { VirtualRows } from "#ui/virtual-rows.tsx";
import type { Table } from "./delimited-table.ts";

const ROW_HEIGHT_PX = 32;
const NUMBER_WIDTH_PX = 56;
const LETTER_WIDTH_PX = 7.5;
/** Enough rows to tell how wide a column has to be. */
const MEASURED_ROWS = 100;

export function TableGrid({ table: { header, rows }, label }: { table: Table; label: string }) {
  const scroller = useRef<HTMLDivElement>(null);
  const widths = header.map((name, column) => {
    const letters = rows
      .slice(0, MEASURED_ROWS)
      .reduce((most, row) => Math.max(most, row[column]?.length ?? 0), name.length);
    return Math.min(320, Math.max(64, letters * LETTER_WIDTH_PX + 24));
  });
  const width = widths.reduce((sum, each) => sum + each, NUMBER_WIDTH_PX);
  const cells = (values: string[], role: "gridcell" | "columnheader") =>
    values.map((value, column) => (
      <div
        // biome-ignore lint/suspicious/noArrayIndexKey: columns have no other name
        key={column}
        role={role}
        title={value}
        className="shrink-0 truncate px-3"
        style={{ width: widths[column] }}
      >
        {value}
      </div>
    ));
  const row = "flex h-8 items-center border-b text-sm";
  const corner =
    "sticky left-0 z-1 h-full shrink-0 content-center bg-background px-3 text-right text-muted-foreground text-xs tabular-nums";
  return (
    // biome-ignore lint/a11y/useSemanticElements: a table can't leave out the rows that are out of sight
    <div
      ref={scroller}
      role="grid"
      tabIndex={0}
      aria-label={label}
      aria-rowcount={rows.length + 1}
      className="min-h-0 flex-1 overflow-auto -outline-offset-2"
    >
      <div style={{ width }}>
        {/* biome-ignore lint/a11y/useSemanticElements: as above */}
        {/* biome-ignore lint/a11y/useFocusableInteractive: the grid has the focus */}
        <div role="row" className={`${row} sticky top-0 z-2 bg-background font-medium`}>
          <div className={corner} style={{ width: NUMBER_WIDTH_PX }} />
          {cells(header, "columnheader")}
        </div>
        <VirtualRows
          rows={rows}
          rowKey={(_, index) => index}
          rowHeight={ROW_HEIGHT_PX}
          exactHeight
          overscan={16}
          scrollRef={scroller}
        >
          {(values, index) => (
            // biome-ignore lint/a11y/useSemanticElements: as above
            // biome-ignore lint/a11y/useFocusableInteractive: the grid has the focus
            <div role="row" aria-rowindex={index + 2} className={row}>
              <div className={corner} style={{ width: NUMBER_WIDTH_PX }}>
                {index + 1}
              </div>
              {cells(values, "gridcell")}
            </div>
          )}
        </VirtualRows>
      </div>
    </div>
  );
}
