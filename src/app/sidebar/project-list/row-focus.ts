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
import type { ListRow } from "./rows.ts";

const WITHOUT_CONTROL: ReadonlySet<ListRow["kind"]> = new Set(["gap", "noProjects", "empty", "loading"]);

/**
 * Moves the focus in a list of which only a part is drawn: the Tab key leads to one row, arrow keys lead on from there.
 * A focused row that disappears hands the focus to the one that takes its place.
 */
export function useRowFocus({
  rows,
  defaultKey,
  list,
  virtualRows,
  onLeft,
  onRight,
}: {
  rows: readonly ListRow[];
  /** Where the Tab key leads at first. */
  defaultKey: string | undefined;
  list: RefObject<HTMLElement | null>;
  virtualRows: RefObject<VirtualRowsHandle | null>;
  /** Answer the row that gets the focus, if any. */
  onLeft(row: ListRow, index: number): number | undefined;
  onRight(row: ListRow, index: number): number | undefined;
}) {
  const [focusedKey, setFocusedKey] = useState<string>();
  const lastIndex = useRef(0);
  const hasFocus = useRef(false);
  const index = indexNow();

  function indexNow(): number {
    const present = rows.findIndex(({ key }) => key === (focusedKey ?? defaultKey));
    if (present >= 0 || !focusedKey) return Math.max(0, present);
    const hasControl = ({ kind }: ListRow) => !WITHOUT_CONTROL.has(kind);
    const successor = rows.findIndex((row, at) => at >= lastIndex.current && hasControl(row));
    return successor >= 0 ? successor : rows.findLastIndex(hasControl);
  }

  function focusRow(next: number): void {
    const row = rows[next];
    if (!row) return;
    flushSync(() => setFocusedKey(row.key));
    virtualRows.current?.scrollToIndex(next);
    faceOf(next)?.focus({ preventScroll: true });
  }

  function faceOf(at: number): HTMLElement | null | undefined {
    return list.current?.querySelector<HTMLElement>(`[data-index="${at}"] [data-face]`);
  }

  useLayoutEffect(() => {
    lastIndex.current = index;
    const isLost = hasFocus.current && document.activeElement === document.body;
    if (isLost) faceOf(index)?.focus({ preventScroll: true });
  });

  function nextWithControl(from: number, step: 1 | -1): number {
    for (let at = from + step; ; at += step) {
      const row = rows[at];
      if (!row || !WITHOUT_CONTROL.has(row.kind)) return at;
    }
  }

  return {
    index,
    focusRow,
    listProps: {
      onFocus(event: FocusEvent) {
        hasFocus.current = true;
        const at = Number(event.target.closest("[data-index]")?.getAttribute("data-index"));
        const row = rows[at];
        if (row) setFocusedKey(row.key);
      },
      onBlur() {
        hasFocus.current = false;
      },
      onKeyDown(event: KeyboardEvent) {
        const row = rows[index];
        const isOnFace = (event.target as Element).hasAttribute("data-face");
        if (!row || !isOnFace || event.ctrlKey || event.metaKey || event.altKey) return;
        const moves: Record<string, () => number | undefined> = {
          ArrowDown: () => nextWithControl(index, 1),
          ArrowUp: () => nextWithControl(index, -1),
          Home: () => 0,
          End: () => nextWithControl(rows.length, -1),
          ArrowLeft: () => onLeft(row, index),
          ArrowRight: () => onRight(row, index),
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
