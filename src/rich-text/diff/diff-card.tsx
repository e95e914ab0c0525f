/*
 * Draws the difference between two texts as a card of lines in which long unchanged stretches are
 * folded. `DiffCard` turns the texts into rows, remembers which stretches a reader has opened and
 * folds the rows to match. `DiffBody` takes the folded list, has its lines coloured and cuts it
 * into blocks of known height. Clicks in a row travel back through `BodyContext`: opening a
 * stretch changes the card's state and yields a new folded list, while the body itself keeps the
 * line that is being commented.
 */
import { MessageSquarePlus } from "lucide-react";
import { createContext, use, useLayoutEffect, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#ui/button.tsx";
import { classNames } from "#ui/class-names.ts";
import { Disclosure, DisclosureChevron, DisclosurePanel, DisclosureTrigger } from "#ui/disclosure.tsx";
import { Icon } from "#ui/icon.tsx";
import { CODE_TEXT_CLASS, drawableLine, LONGEST_DRAWN_LINE, TokenText } from "../code/code-view.tsx";
import type { CodeLineTokens } from "../code/colour-messages.ts";
import { displayWidth } from "../code/display-width.ts";
import { useLineTokens } from "../code/line-tokens.ts";
import { type RowBlock, RowBlocks, rowsPerBlock } from "../code/row-block.tsx";
import { pathName } from "../path-name.ts";
import {
  buildDiffRows,
  DIFF_CONTEXT_LINES,
  type DiffExpansion,
  type DiffGap,
  type DiffRow,
  foldDiffRows,
  languageFromPath,
} from "./diff-rows.ts";
import { DiffStat } from "./diff-stat.tsx";
import { LineCommentEditor, type TakeLineComment } from "./line-comment.tsx";

const DIFF_EXPAND_STEP = 20;

interface DiffCardProps {
  oldText?: string | null;
  newText?: string | null;
  language?: string;
  path?: string;
  /**
   * Unchanged rows kept on either side of a change: with 3, a change at row 10 keeps rows 7 to 13.
   */
  contextLines?: number;
  /** Where in their file the texts begin; null when nobody knows, and then no line has a number. */
  firstLine?: number | null;
  /** Where the old text begins, if elsewhere. */
  firstOldLine?: number;
  textGrowing?: boolean;
  /** Leaves out name and counts where they stand right above the card. */
  bare?: boolean;
  /** For where buttons below must stay in sight. */
  short?: boolean;
  /** As high as its lines; what is around it scrolls. */
  whole?: boolean;
  /** A click on its name folds the card. */
  collapsible?: boolean;
  defaultCollapsed?: boolean;
  /** Offers a comment on each line whose place is known. */
  onLineComment?: TakeLineComment;
}

export function DiffCard({
  oldText,
  newText,
  path,
  language = languageFromPath(path),
  contextLines = DIFF_CONTEXT_LINES,
  firstLine = 1,
  firstOldLine,
  textGrowing,
  bare = false,
  short = false,
  whole = false,
  collapsible = false,
  defaultCollapsed = false,
  onLineComment,
}: DiffCardProps) {
  const [before, after] = [oldText ?? "", newText ?? ""];
  const rows = useMemo(
    () => buildDiffRows(before, after, firstLine ?? 1, firstOldLine),
    [before, after, firstLine, firstOldLine],
  );
  // Gap keys are positions in `rows`, so expansions are stored with the rows they were made for.
  // When a text changes, `rows` is another array and the old expansions drop out in the same
  // render, without an effect; otherwise key 40 could open an unrelated stretch.
  const [expansion, setExpansion] = useState({ rows, gaps: new Map<number, DiffExpansion>() });
  const gaps = expansion.rows === rows ? expansion.gaps : undefined;
  const folded = useMemo(() => foldDiffRows(rows, contextLines, gaps), [rows, contextLines, gaps]);

  // Amounts add up from click to click. For a stretch of 50 hidden rows, "top" shows 20 and leaves
  // 30, "bottom" shows 20 more and leaves 10, and "all" then raises `top` to 30, so that
  // `foldDiffRows` finds nothing left to hide and drops the gap.
  function expand(gap: DiffGap, direction: "top" | "bottom" | "all") {
    const shown = gaps?.get(gap.key) ?? { top: 0, bottom: 0 };
    const next =
      direction === "bottom"
        ? { ...shown, bottom: shown.bottom + DIFF_EXPAND_STEP }
        : { ...shown, top: shown.top + (direction === "all" ? gap.count : DIFF_EXPAND_STEP) };
    // A copied map, because the memo of `folded` notices only a new object.
    setExpansion({ rows, gaps: new Map(gaps).set(gap.key, next) });
  }

  const scroller = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a longer text moves its end
  useLayoutEffect(() => {
    if (textGrowing && scroller.current) scroller.current.scrollTop = scroller.current.scrollHeight;
  }, [textGrowing, folded]);

  // With `firstLine` null the rows are still counted from 1, but those numbers belong to no known
  // place, so `isNumbered` hides them along with the comment buttons.
  const body = { rows: folded, isNumbered: firstLine !== null, path, onExpand: expand, onLineComment };
  const content = (
    <div
      ref={scroller}
      className={classNames("@container overflow-auto py-1", !whole && (short ? "max-h-56" : "max-h-80"))}
    >
      <DiffBody {...body} language={language} textGrowing={textGrowing} />
    </div>
  );
  const frame = "shrink-0 overflow-hidden rounded-lg border bg-code";
  if (bare) return <div className={frame}>{content}</div>;

  const header = (
    <>
      <span className="min-w-0 flex-1 truncate" title={path}>
        {pathName(path)}
      </span>
      <DiffStat
        additions={rows.filter((row) => row.sign === "add").length}
        deletions={rows.filter((row) => row.sign === "del").length}
      />
    </>
  );
  const headerClass = "flex h-8 w-full items-center gap-2 px-3 text-xs";
  if (!collapsible) {
    return (
      <div className={frame}>
        <div className={classNames(headerClass, "border-b")}>{header}</div>
        {content}
      </div>
    );
  }
  return (
    <Disclosure defaultOpen={!defaultCollapsed} className={frame}>
      <DisclosureTrigger className={classNames(headerClass, "-outline-offset-2 hover:bg-tint/5")}>
        <DisclosureChevron />
        {header}
      </DisclosureTrigger>
      <DisclosurePanel className="border-t">{content}</DisclosurePanel>
    </Disclosure>
  );
}

interface DiffBodyProps {
  rows: (DiffRow | DiffGap)[];
  isNumbered: boolean;
  path?: string;
  onExpand(gap: DiffGap, direction: "top" | "bottom" | "all"): void;
  onLineComment?: TakeLineComment;
  language: string;
  textGrowing?: boolean;
}

const SIGNS = {
  add: { mark: "+", row: "bg-diff-add", gutter: "text-success" },
  del: { mark: "-", row: "bg-diff-del", gutter: "text-destructive" },
  context: { mark: "", row: "", gutter: "text-muted-foreground" },
};

const ROWS_PER_BLOCK = 16;
/** Fewer rows are drawn at once. */
const MANY_ROWS = 200;
/**
 * This and the gap height must match the `h-5` of `LineRow` and the `h-6` of `GapRow`, as
 * `blocksOf` works out heights without drawing.
 */
const LINE_HEIGHT_PX = 20;
const GAP_HEIGHT_PX = 24;

/** What the rows need of the card around them. */
const BodyContext = createContext<
  Pick<DiffBodyProps, "isNumbered" | "path" | "onExpand" | "onLineComment"> & {
    /** The key of the line whose comment is being written. */
    commented?: string;
    setCommented(key?: string): void;
  }
>({ isNumbered: true, onExpand() {}, setCommented() {} });

/**
 * Cuts the rows into blocks and tells each which token lines are its own. Gaps take up height but
 * no token line: a first block of 15 lines and 1 gap is 15 * 20 + 24 = 324 px high with `endLine`
 * 15, and the next block's first line takes token 15.
 */
function blocksOf(rows: DiffBodyProps["rows"]): RowBlock[] {
  const blocks: RowBlock[] = [];
  const perBlock = rowsPerBlock(rows.length, ROWS_PER_BLOCK);
  let endLine = 0;
  for (let start = 0; start < rows.length; start += perBlock) {
    const block = rows.slice(start, start + perBlock);
    const lines = block.filter((row) => row.kind === "line");
    // A constant of its own for each block, since `draw` runs later, when `endLine` has moved on
    // to the end of the list.
    const firstLine = endLine;
    endLine += lines.length;
    blocks.push({
      heightPx: lines.length * LINE_HEIGHT_PX + (block.length - lines.length) * GAP_HEIGHT_PX,
      text: () => lines.map((row) => drawableLine(row.content)).join("\n"),
      endLine,
      draw(lineTokens) {
        // Starts anew at each draw; a counter kept between draws would give the second one the
        // wrong colours.
        let line = firstLine;
        return block.map((row) => {
          if (row.kind === "gap") return <GapRow key={`gap-${row.key}`} gap={row} />;
          const key = `line-${row.oldLine ?? "x"}-${row.newLine ?? "x"}`;
          return <LineRow key={key} id={key} row={row} tokens={lineTokens(line++)} />;
        });
      },
    });
  }
  return blocks;
}

export function DiffBody({
  rows,
  isNumbered,
  path,
  onExpand,
  onLineComment,
  language,
  textGrowing,
}: DiffBodyProps) {
  // Must hold the same lines in the same order as `blocksOf` counts them, or tokens land on the
  // wrong line. Removed and added lines go in as one text, in the order in which they are drawn.
  const texts = useMemo(
    () => rows.flatMap((row) => (row.kind === "line" ? [drawableLine(row.content)] : [])),
    [rows],
  );
  const tokens = useLineTokens(language, texts, { textGrowing });
  // One key for the whole body, so opening the editor at another line closes the first, and its
  // unsaved text goes with it.
  const [commented, setCommented] = useState<string>();
  const blocks = useMemo(() => blocksOf(rows), [rows]);
  // In columns, and over all rows whether drawn or not. A widest line of 90 makes the body at
  // least 90ch plus 7.5rem wide; `LONGEST_DRAWN_LINE` caps the columns.
  const widest = useMemo(
    () => rows.reduce((most, row) => Math.max(most, row.kind === "line" ? displayWidth(row.content) : 0), 0),
    [rows],
  );
  return (
    <div
      className={classNames(CODE_TEXT_CLASS.compact, "w-max min-w-full")}
      // Blocks that the page skips have no width of their own.
      style={{ minWidth: `max(100%, calc(${Math.min(widest, LONGEST_DRAWN_LINE)}ch + 7.5rem))` }}
    >
      <BodyContext value={{ isNumbered, path, onExpand, onLineComment, commented, setCommented }}>
        <RowBlocks
          blocks={blocks}
          tokens={tokens}
          nearAtFirst={rows.length <= MANY_ROWS ? blocks.length : 1}
        />
      </BodyContext>
    </div>
  );
}

function LineRow({ id, row, tokens }: { id: string; row: DiffRow; tokens?: CodeLineTokens }) {
  const { isNumbered, path = "", onLineComment, commented, setCommented } = use(BodyContext);
  const { mark, row: ground, gutter } = SIGNS[row.sign];
  const side = row.sign === "del" ? "old" : "new";
  const line = side === "old" ? row.oldLine : row.newLine;
  const canComment = onLineComment && isNumbered && line !== undefined;
  return (
    <>
      <div className={classNames("group/line flex h-5", ground)}>
        <span className={classNames("sticky left-0 flex shrink-0 select-none bg-code", gutter)}>
          <span className={classNames("flex", ground)} aria-hidden>
            {isNumbered && (
              <>
                <span className="w-9 text-right">{row.oldLine}</span>
                <span className="w-9 text-right">{row.newLine}</span>
              </>
            )}
            <span className="w-6 text-center">{mark}</span>
          </span>
          {canComment && <CommentButton onClick={() => setCommented(id === commented ? undefined : id)} />}
        </span>
        <TokenText tokens={tokens} text={drawableLine(row.content)} />
      </div>
      {canComment && id === commented && (
        <LineCommentEditor
          onClose={() => setCommented(undefined)}
          onAdd={(comment) => onLineComment({ path, side, line, content: row.content, comment })}
        />
      )}
    </>
  );
}

/** Lies over the line's sign. Out of the tab order: there would be one for every line. */
function CommentButton({ onClick }: { onClick(): void }) {
  const { t } = useTranslation("markdown");
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={t("diffCommentButton")}
      title={t("diffCommentButton")}
      onClick={onClick}
      className="absolute right-0.5 hidden size-5 place-items-center rounded-[5px] bg-brand text-background group-hover/line:grid"
    >
      <Icon of={MessageSquarePlus} size={12} />
    </button>
  );
}

function GapRow({ gap }: { gap: DiffGap }) {
  const { onExpand } = use(BodyContext);
  const { t } = useTranslation("markdown");
  // With 20 hidden rows or fewer, one step from either end would show them all, so a single button
  // is enough.
  const choices =
    gap.count > DIFF_EXPAND_STEP
      ? ([
          ["top", "diffExpandUp"],
          ["bottom", "diffExpandDown"],
        ] as const)
      : ([["all", "diffExpandAll"]] as const);
  return (
    <div className="sticky left-0 flex h-6 w-fit items-center gap-3 px-3 font-sans text-muted-foreground text-xs">
      {choices.map(([direction, text]) => (
        <Button
          key={direction}
          variant="link"
          className="font-normal text-muted-foreground text-xs hover:text-foreground"
          onClick={() => onExpand(gap, direction)}
        >
          {t(text)}
        </Button>
      ))}
      <span>
        {gap.hunkHeader && <span className="font-mono">{gap.hunkHeader} </span>}⋯{" "}
        {t("diffUnchangedLines", { count: gap.count })}
      </span>
    </div>
  );
}
