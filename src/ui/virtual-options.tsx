/*
 * Draws a long, filtered combobox list by mounting only the rows near the scroll position. The
 * hook owns the scroll box and a ref to the virtualizer, and its `list` must go to
 * `VirtualOptions`, which fills both. Keyboard highlights then travel from the combobox through
 * that ref to the virtualizer, which scrolls to the row.
 */
import { Combobox as Base } from "@base-ui/react/combobox";
import { useVirtualizer, type Virtualizer } from "@tanstack/react-virtual";
import { type ReactNode, type Ref, useImperativeHandle, useRef, useState } from "react";
import { classNames } from "./class-names.ts";
import { menuRow } from "./menu.tsx";

type Rows = Virtualizer<HTMLElement, Element>;

/**
 * Rows aren't measured, so this must stay equal to the `h-7` of each row, 28px at the usual root
 * size. Row 10 is thus placed at 280px.
 */
const ROW_HEIGHT_PX = 28;

/** Of a searched list of any length only the rows in sight are drawn. Its combobox must be `virtualized`. */
export function useVirtualOptions<Option>() {
  // State and not a ref: setting it when the list element mounts causes another render, in which
  // the virtualizer finds its scroll element.
  const [box, setBox] = useState<HTMLElement | null>(null);
  const rows = useRef<Rows>(null);
  return {
    /** For `VirtualOptions` */
    list: { box, setBox, rows },
    /** For the combobox: a row that is out of sight isn't drawn, so the highlight can't scroll to it by itself. */
    onItemHighlighted(option: Option | undefined, { reason, index }: { reason: string; index: number }) {
      // A row under the pointer is already in sight, and scrolling would move it away. The
      // microtask lets the code that reported the highlight finish first.
      if (option !== undefined && reason !== "pointer")
        queueMicrotask(() => rows.current?.scrollToIndex(index));
    },
  };
}

export function VirtualOptions<Option>({
  open,
  list: { box, setBox, rows },
  optionKey,
  children,
}: {
  open: boolean;
  list: ReturnType<typeof useVirtualOptions>["list"];
  optionKey: (option: Option) => string;
  children: (option: Option) => ReactNode;
}) {
  return (
    <Base.List ref={setBox} className="max-h-[294px] min-h-0 overflow-y-auto overscroll-contain outline-none">
      <DrawnOptions open={open} box={box} ref={rows} optionKey={optionKey}>
        {children}
      </DrawnOptions>
    </Base.List>
  );
}

function DrawnOptions<Option>({
  open,
  box,
  ref,
  optionKey,
  children,
}: {
  open: boolean;
  box: HTMLElement | null;
  ref: Ref<Rows>;
  optionKey: (option: Option) => string;
  children: (option: Option) => ReactNode;
}) {
  const options = Base.useFilteredItems<Option>();
  const virtualizer = useVirtualizer({
    enabled: open,
    count: options.length,
    getScrollElement: () => box,
    estimateSize: () => ROW_HEIGHT_PX,
    overscan: 12,
  });
  useImperativeHandle(ref, () => virtualizer);
  // Stays below the hooks, which must run on every render, even when the filter leaves nothing.
  if (options.length === 0) return null;
  return (
    <div role="presentation" className="relative" style={{ height: virtualizer.getTotalSize() }}>
      {virtualizer.getVirtualItems().map((item) => {
        const option = options[item.index];
        if (option === undefined) return null;
        return (
          <Base.Item
            key={optionKey(option)}
            index={item.index}
            value={option}
            aria-setsize={options.length}
            aria-posinset={item.index + 1}
            className={classNames(menuRow, "absolute top-0 left-0 h-7")}
            style={{ transform: `translateY(${item.start}px)` }}
          >
            {children(option)}
          </Base.Item>
        );
      })}
    </div>
  );
}
