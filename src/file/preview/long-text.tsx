/*
 * Draws a text as numbered lines in a virtual list whose rows are blocks of twenty lines.
 * `findLines` walks the text in slices and notes where the blocks begin, how many lines there are
 * and how long the longest is. A block's lines are cut from the text when it is drawn. Where a
 * language is given, the whole text is also split into lines for colouring, which plain text is
 * spared.
 */
import { type ReactNode, useCallback, useMemo } from "react";
import {
  CODE_ROW_HEIGHT_PX,
  CODE_TEXT_CLASS,
  CodeLine,
  drawableLine,
  LONGEST_DRAWN_LINE,
} from "#rich-text/code/code-view.tsx";
import { type LineTokens, NO_TOKENS, useLineTokens } from "#rich-text/code/line-tokens.ts";
import { ColouredRows } from "#rich-text/code/row-block.tsx";
import { SkeletonRows } from "#ui/skeleton.tsx";
import { VirtualRows } from "#ui/virtual-rows.tsx";
import { type SlicedWork, useSlicedWork } from "./in-slices.ts";

/** Millions of lines are too many for a list, even where it only counts them. */
const LINES_PER_ROW = 20;
const LINES_PER_STEP = 1000;

interface Lines {
  text: string;
  /** Where every twentieth begins. */
  starts: number[];
  /**
   * A newline at the very end begins no further line: `a\nb\n` counts two, and an empty text none.
   */
  count: number;
  /** In letters. */
  longest: number;
}

/** Numbered lines of a text of any length, of which only those in sight are drawn. */
export function LongText({ text, language }: { text: string; language?: string }) {
  // The callback stays the same for the same text. A new function at each render would start the
  // search over each time.
  const lines = useSlicedWork(useCallback(() => findLines(text), [text]));
  if (!lines) return <SkeletonRows className="p-4" />;
  if (!language) return <DrawnLines lines={lines} tokens={NO_TOKENS} />;
  return <ColouredLines lines={lines} language={language} />;
}

function ColouredLines({ lines, language }: { lines: Lines; language: string }): ReactNode {
  // Split by the same pattern as the drawn blocks, so that a line has the same index among the
  // tokens as on the screen.
  const all = useMemo(() => lines.text.split(/\r?\n/), [lines]);
  return <DrawnLines lines={lines} tokens={useLineTokens(language, all)} />;
}

function DrawnLines({
  lines: { text, starts, count, longest },
  tokens,
}: {
  lines: Lines;
  tokens: LineTokens;
}) {
  const gutterChars = Math.max(2, String(count).length);
  // The last block may be short: 45 lines make blocks of 20, 20 and 5.
  const linesOf = (row: number) => Math.min(LINES_PER_ROW, count - row * LINES_PER_ROW);
  return (
    <VirtualRows
      rows={starts}
      rowKey={(start) => start}
      rowHeight={(_, row) => linesOf(row) * CODE_ROW_HEIGHT_PX.compact}
      rowWidth={`calc(${longest + gutterChars}ch + 2.75rem)`}
      exactHeight
      overscan={2}
      className={`flex-1 bg-code ${CODE_TEXT_CLASS.compact}`}
    >
      {(start, row) => {
        const first = row * LINES_PER_ROW;
        // A block's text reaches to the start of the next, or to the end of the text where
        // `starts` has no further entry. It usually closes with a newline, after which `split`
        // would find one more, empty line; the limit cuts that off.
        return (
          <ColouredRows tokens={tokens} endLine={first + linesOf(row)}>
            {(lineTokens) =>
              text
                .slice(start, starts[row + 1])
                .split(/\r?\n/, linesOf(row))
                .map((line, index) => (
                  <CodeLine
                    // biome-ignore lint/suspicious/noArrayIndexKey: a line is its number
                    key={index}
                    tokens={lineTokens(first + index)}
                    text={drawableLine(line)}
                    lineNumber={first + index + 1}
                    gutterChars={gutterChars}
                  />
                ))
            }
          </ColouredRows>
        );
      }}
    </VirtualRows>
  );
}

function* findLines(text: string): SlicedWork<Lines> {
  const starts: number[] = [];
  let count = 0;
  let longest = 0;
  for (let at = 0; at < text.length; count++) {
    if (count % LINES_PER_ROW === 0) starts.push(at);
    if (count % LINES_PER_STEP === 0) yield;
    const end = text.indexOf("\n", at);
    const next = end < 0 ? text.length : end + 1;
    longest = Math.max(longest, next - at);
    at = next;
  }
  // Lines pass through `drawableLine` before they are drawn, so a single huge line needn't make
  // the list wider than this limit.
  return { text, starts, count, longest: Math.min(longest, LONGEST_DRAWN_LINE) };
}
