import {
  type FocusEvent,
  type KeyboardEvent,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import type { VirtualRowsHandle } from "#ui/virtual-rows.tsx";
import type { ListRow } from "./row-descriptions.ts";

interface RowFocusOptions {
  rows: readonly ListRow[];
  /** Where the Tab key leads at first. */
  defaultKey: string | undefined;
  list: RefObject<HTMLElement | null>;
  virtualRows: RefObject<VirtualRowsHandle | null>;
  /** Answers the row that gets the focus, if any. */
  onLeft(row: ListRow, index: number): number | undefined;
  onRight(row: ListRow): void;
}

/**
 * The keyboard in a list of which only a part is drawn. The Tab key leads to the headers and to one row between them;
 * arrow keys lead on from there. A row that disappears hands its focus to the one that takes its place.
 */
export function useRowFocus({ rows, defaultKey, list, virtualRows, onLeft, onRight }: RowFocusOptions) {
  const [focusedKey, setFocusedKey] = useState<string>();
  const lastIndex = useRef(0);
  const hasFocus = useRef(false);
  const focused = focusedIndex();
  const reachable = rows[focused]?.kind === "header" ? nextWithControl(focused, 1) : focused;

  function focusedIndex(): number {
    const present = rows.findIndex(({ key }) => key === (focusedKey ?? defaultKey));
    if (present >= 0 || !focusedKey) return Math.max(0, present);
    const successor = nextWithControl(lastIndex.current - 1, 1);
    return successor < rows.length ? successor : nextWithControl(rows.length, -1);
  }

  function nextWithControl(from: number, step: 1 | -1): number {
    for (let at = from + step; ; at += step) {
      const row = rows[at];
      if (!row || !WITHOUT_CONTROL.has(row.kind)) return at;
    }
  }

  function controlOf(index: number): HTMLElement | null | undefined {
    return list.current?.querySelector<HTMLElement>(`[data-index="${index}"] [data-face]`);
  }

  function focusRow(index: number): void {
    const row = rows[index];
    if (!row) return;
    flushSync(() => setFocusedKey(row.key));
    virtualRows.current?.scrollToIndex(index);
    controlOf(index)?.focus({ preventScroll: true });
  }

  useLayoutEffect(() => {
    lastIndex.current = focused;
    const isLost = hasFocus.current && document.activeElement === document.body;
    if (isLost) controlOf(focused)?.focus({ preventScroll: true });
  });

  return {
    reachable,
    /** The control of the row that has the focus, or has had it last. */
    focusedControl: () => controlOf(focused),
    /** Stay drawn wherever the list is scrolled. */
    keptRows: [focused, reachable],
    listProps: {
      onFocus(event: FocusEvent) {
        hasFocus.current = true;
        const row = rows[Number(event.target.closest("[data-index]")?.getAttribute("data-index"))];
        if (row) setFocusedKey(row.key);
      },
      onBlur() {
        hasFocus.current = false;
      },
      onKeyDown(event: KeyboardEvent) {
        const row = rows[focused];
        const isOnControl = (event.target as Element).hasAttribute("data-face");
        if (!row || !isOnControl || event.ctrlKey || event.metaKey || event.altKey) return;
        const moves: Record<string, () => number | undefined> = {
          ArrowDown: () => nextWithControl(focused, 1),
          ArrowUp: () => nextWithControl(focused, -1),
          Home: () => 0,
          End: () => nextWithControl(rows.length, -1),
          ArrowLeft: () => onLeft(row, focused),
          ArrowRight: () => void onRight(row),
        };
        const move = moves[event.key];
        if (!move) return;
        event.preventDefault();
        const next = move();
        if (next !== undefined) focusRow(next);
      },
    },
  };
}

const WITHOUT_CONTROL: ReadonlySet<ListRow["kind"]> = new Set(["gap", "noProjects", "empty", "loading"]);
