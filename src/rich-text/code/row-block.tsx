import {
  memo,
  type ReactNode,
  type RefObject,
  startTransition,
  useCallback,
  useEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import type { CodeLineTokens } from "./colour-messages.ts";
import type { LineTokens } from "./line-tokens.ts";

/** Some rows of a long text that are drawn together. */
export interface RowBlock {
  heightPx: number;
  /** What its rows say. */
  text(): string;
  /** The line behind its last one. */
  endLine: number;
  draw(lineTokens: (index: number) => CodeLineTokens | undefined): ReactNode;
}

/** A text of many thousand lines has larger blocks, since each costs something even where nobody looks. */
export function rowsPerBlock(rows: number, usual: number): number {
  return rows > 2000 ? usual * 6 : usual;
}

const BLOCKS_AT_ONCE = 12;

/** Gives the page time for other things between its parts. Hand it the same blocks as long as the text is the same. */
export function RowBlocks({
  blocks,
  tokens,
  nearAtFirst,
}: {
  blocks: readonly RowBlock[];
  tokens: LineTokens;
  /** How many blocks needn't wait until they come near the screen. */
  nearAtFirst: number;
}) {
  const [drawn, setDrawn] = useState(BLOCKS_AT_ONCE);
  useEffect(() => {
    if (drawn < blocks.length) startTransition(() => setDrawn(drawn + BLOCKS_AT_ONCE));
  }, [drawn, blocks]);
  const parts = [];
  for (let start = 0; start < blocks.length; start += BLOCKS_AT_ONCE) {
    parts.push(
      <Part
        key={start}
        blocks={blocks}
        start={start}
        tokens={tokens}
        nearAtFirst={nearAtFirst}
        isDrawn={start < drawn}
      />,
    );
  }
  return parts;
}

const Part = memo(function Part({
  blocks,
  start,
  isDrawn,
  tokens,
  nearAtFirst,
}: {
  blocks: readonly RowBlock[];
  start: number;
  isDrawn: boolean;
  tokens: LineTokens;
  nearAtFirst: number;
}) {
  const own = blocks.slice(start, start + BLOCKS_AT_ONCE);
  if (!isDrawn) return <div style={{ height: own.reduce((sum, block) => sum + block.heightPx, 0) }} />;
  return own.map((block, index) => (
    <DrawnBlock
      // biome-ignore lint/suspicious/noArrayIndexKey: a block is its place
      key={index}
      block={block}
      tokens={tokens}
      atOnce={start + index < nearAtFirst}
    />
  ));
});

/**
 * Until it comes near the screen a block is bare text: found, marked and copied like the others, and nearly free.
 */
function DrawnBlock({ block, tokens, atOnce }: { block: RowBlock; tokens: LineTokens; atOnce: boolean }) {
  const element = useRef<HTMLDivElement>(null);
  const isNear = useWasNearScreen(element, atOnce);
  const { heightPx } = block;
  return (
    <div
      ref={element}
      className="[content-visibility:auto]"
      style={{ containIntrinsicHeight: `auto ${heightPx}px` }}
    >
      {isNear ? (
        <ColouredRows tokens={tokens} endLine={block.endLine}>
          {block.draw}
        </ColouredRows>
      ) : (
        <div className="overflow-hidden whitespace-pre" style={{ height: heightPx }}>
          {block.text()}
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
}: {
  tokens: LineTokens;
  endLine: number;
  children: RowBlock["draw"];
}) {
  const subscribe = useCallback((listener: () => void) => tokens.subscribe(listener), [tokens]);
  // Colours come from the first line on, so the last one's tell of all.
  useSyncExternalStore(subscribe, () => tokens.line(endLine - 1));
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
