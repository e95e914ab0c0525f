import { type ReactNode, type RefObject, useEffect, useRef, useState, useSyncExternalStore } from "react";
import type { CodeLineTokens } from "./code-tokens.ts";
import type { LineTokens } from "./sliced-tokens.ts";

/** A text of many thousand lines has larger blocks, since each costs something even where nobody looks. */
export function rowsPerBlock(rows: number, usual: number): number {
  return rows > 2000 ? usual * 6 : usual;
}

interface RowBlockProps {
  heightPx: number;
  /** What its rows say. */
  text: string;
  tokens: LineTokens;
  /** The line behind its last one. */
  endLine: number;
  /** Needn't wait until it comes near the screen. */
  atOnce: boolean;
  children: (lineTokens: (index: number) => CodeLineTokens | undefined) => ReactNode;
}

/**
 * Some rows of a long text. Until they come near the screen they are bare text: found, marked and copied like the
 * others, and nearly free.
 */
export function RowBlock({ heightPx, text, atOnce, ...rows }: RowBlockProps) {
  const block = useRef<HTMLDivElement>(null);
  const isNear = useWasNearScreen(block, atOnce);
  return (
    <div
      ref={block}
      className="[content-visibility:auto]"
      style={{ containIntrinsicHeight: `auto ${heightPx}px` }}
    >
      {isNear ? (
        <ColouredRows {...rows} />
      ) : (
        <div className="overflow-hidden whitespace-pre" style={{ height: heightPx }}>
          {text}
        </div>
      )}
    </div>
  );
}

/** Rows that are drawn, plain until their colours are there. */
export function ColouredRows({
  tokens,
  endLine,
  children,
}: Pick<RowBlockProps, "tokens" | "endLine" | "children">) {
  useSyncExternalStore(tokens.subscribe, () => tokens.count >= endLine);
  useEffect(() => tokens.want(endLine), [tokens, endLine]);
  return children((index) => tokens.line(index));
}

const NEAR_PX = 600;
const whenNear = new WeakMap<Element, () => void>();
let watch: IntersectionObserver | undefined;

function useWasNearScreen(element: RefObject<HTMLElement | null>, initially: boolean): boolean {
  const [isNear, setIsNear] = useState(initially);
  useEffect(() => {
    const target = element.current;
    if (isNear || !target) return;
    watch ??= new IntersectionObserver(
      (entries) => {
        for (const entry of entries) if (entry.isIntersecting) whenNear.get(entry.target)?.();
      },
      // The margins of the boxes that scroll inside the page, which the types don't know yet.
      { rootMargin: `${NEAR_PX}px`, scrollMargin: `${NEAR_PX}px` } as IntersectionObserverInit,
    );
    whenNear.set(target, () => setIsNear(true));
    watch.observe(target);
    return () => watch?.unobserve(target);
  }, [element, isNear]);
  return isNear;
}
