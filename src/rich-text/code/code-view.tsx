import { memo, useMemo } from "react";
import type { CodeColorScheme, CodeLineTokens } from "./colour-messages.ts";
import { displayWidth } from "./display-width.ts";
import { useLineTokens } from "./line-tokens.ts";
import { ColouredRows, type RowBlock, RowBlocks, rowsPerBlock } from "./row-block.tsx";

export type CodeSize = "default" | "compact";

export const CODE_ROW_HEIGHT_PX: Record<CodeSize, number> = { default: 24, compact: 20 };
export const CODE_TEXT_CLASS: Record<CodeSize, string> = {
  default: "font-mono text-sm leading-6",
  compact: "font-mono text-xs leading-5",
};

const AREA_HEIGHT_PX = 320;
/** Fewer are drawn at once. */
const MANY_LINES = 200;

export interface CodeViewProps {
  language: string;
  code: string;
  size?: CodeSize;
  /** The code is still being written. */
  textGrowing?: boolean;
  colorScheme?: CodeColorScheme;
}

/** Numbered lines, however many. They are there at once, and get their colours a moment later. */
export function CodeView({ language, code, size = "default", textGrowing, colorScheme }: CodeViewProps) {
  const lines = useMemo(() => codeLines(code), [code]);
  const tokens = useLineTokens(language, lines, { textGrowing, colorScheme });
  const gutterChars = Math.max(2, String(lines.length).length);
  const rowHeight = CODE_ROW_HEIGHT_PX[size];
  const perBlock = rowsPerBlock(lines.length, Math.ceil(AREA_HEIGHT_PX / rowHeight));
  const isLong = lines.length > perBlock;
  // Blocks that the page skips have no width, so the widest line is told; else the sideways scroll would jump.
  const widest = useMemo(() => (isLong ? widestOf(lines) : 0), [lines, isLong]);
  const blocks = useMemo(() => {
    const all: RowBlock[] = [];
    for (let start = 0; start < lines.length; start += perBlock) {
      const own = lines.slice(start, start + perBlock);
      all.push({
        heightPx: own.length * rowHeight,
        text: () => own.join("\n"),
        endLine: start + own.length,
        draw: (lineTokens) =>
          own.map((text, index) => (
            <CodeLine
              // biome-ignore lint/suspicious/noArrayIndexKey: a line is its number
              key={index}
              tokens={lineTokens(start + index)}
              text={text}
              lineNumber={start + index + 1}
              gutterChars={gutterChars}
            />
          )),
      });
    }
    return all;
  }, [lines, perBlock, rowHeight, gutterChars]);
  const [first] = blocks;
  return (
    <div
      className={CODE_TEXT_CLASS[size]}
      style={isLong ? { minWidth: `calc(${widest + gutterChars}ch + 2.75rem)` } : undefined}
    >
      {isLong ? (
        <RowBlocks
          blocks={blocks}
          tokens={tokens}
          nearAtFirst={lines.length <= MANY_LINES ? blocks.length : 1}
        />
      ) : (
        first && (
          <ColouredRows tokens={tokens} endLine={first.endLine}>
            {first.draw}
          </ColouredRows>
        )
      )}
    </div>
  );
}

/** What goes beyond is data that nobody reads; the copy button has all of it. */
export const LONGEST_DRAWN_LINE = 20_000;

function codeLines(code: string): string[] {
  const lines = code.split(/\r?\n/);
  while (lines.at(-1)?.trim() === "") lines.pop();
  return lines.map(drawableLine);
}

export function drawableLine(line: string): string {
  return line.length > LONGEST_DRAWN_LINE ? `${line.slice(0, LONGEST_DRAWN_LINE)}…` : line;
}

const LONGEST_DRAWN_OUTPUT = 100_000;

/** What a program has printed, for a box that breaks its lines: the browser takes seconds for some megabytes. */
export function drawableOutput(text: string): string {
  const end = text.length > LONGEST_DRAWN_OUTPUT ? `…${text.slice(-LONGEST_DRAWN_OUTPUT)}` : text;
  return end.trimEnd();
}

function widestOf(lines: readonly string[]): number {
  return lines.reduce((widest, line) => Math.max(widest, displayWidth(line)), 0);
}

interface CodeLineProps {
  /** Absent as long as the line has no colours. */
  tokens?: CodeLineTokens;
  text: string;
  lineNumber: number;
  gutterChars: number;
}

/** A finished line is not drawn again while the code below it grows. */
export const CodeLine = memo(function CodeLine({ tokens, text, lineNumber, gutterChars }: CodeLineProps) {
  return (
    <div className="flex min-h-[1lh] w-max min-w-full">
      <span
        className="sticky left-0 shrink-0 select-none bg-code pr-3 pl-3 text-right text-muted-foreground"
        style={{ width: `calc(${gutterChars}ch + 1.5rem)` }}
        aria-hidden
      >
        {lineNumber}
      </span>
      <TokenText tokens={tokens} text={text} />
    </div>
  );
});

export function TokenText({ tokens = [], text }: { tokens?: CodeLineTokens; text: string }) {
  return (
    <span data-code-tokens className="whitespace-pre pr-3 [tab-size:4]">
      {/* Without it the line would be missing from a copied selection. */}
      {text === "" && "\n"}
      {fitted(tokens, text).map((token, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: tokens have no identity beyond their place
        <span key={index} style={token.color ? { color: token.color } : undefined}>
          {token.content}
        </span>
      ))}
    </span>
  );
}

/** A line that has just changed keeps the colours of what is still the same. */
function fitted(tokens: CodeLineTokens, text: string): CodeLineTokens {
  let end = 0;
  for (const [index, { content }] of tokens.entries()) {
    if (!text.startsWith(content, end)) return [...tokens.slice(0, index), { content: text.slice(end) }];
    end += content.length;
  }
  return end === text.length ? tokens : [...tokens, { content: text.slice(end) }];
}
