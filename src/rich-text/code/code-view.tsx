import { memo, useMemo } from "react";
import type { CodeLineTokens } from "./code-tokens.ts";
import { displayWidth } from "./display-width.ts";
import type { CodeColorScheme } from "./highlighter.ts";
import { ColouredRows, RowBlock, rowsPerBlock } from "./row-block.tsx";
import { useLineTokens } from "./sliced-tokens.ts";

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

/** Numbered, coloured lines, however many. Waits (suspends) while their language loads. */
export function CodeView({ language, code, size = "default", textGrowing, colorScheme }: CodeViewProps) {
  const lines = useMemo(() => codeLines(code), [code]);
  const tokens = useLineTokens(language, lines, { textGrowing, colorScheme });
  const gutterChars = Math.max(2, String(lines.length).length);
  const rowHeight = CODE_ROW_HEIGHT_PX[size];
  const perBlock = rowsPerBlock(lines.length, Math.ceil(AREA_HEIGHT_PX / rowHeight));
  const rows = (start: number) => (lineTokens: (index: number) => CodeLineTokens | undefined) =>
    lines.slice(start, start + perBlock).map((text, index) => (
      <CodeLine
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is its number
        key={start + index}
        tokens={lineTokens(start + index)}
        text={text}
        lineNumber={start + index + 1}
        gutterChars={gutterChars}
      />
    ));
  // Blocks that the page skips have no width, so the widest line is told; else the sideways scroll would jump.
  const widest = useMemo(() => (lines.length > perBlock ? widestOf(lines) : 0), [lines, perBlock]);
  if (lines.length <= perBlock) {
    return (
      <div className={CODE_TEXT_CLASS[size]}>
        <ColouredRows tokens={tokens} endLine={lines.length}>
          {rows(0)}
        </ColouredRows>
      </div>
    );
  }

  const blocks = [];
  for (let start = 0; start < lines.length; start += perBlock) {
    const end = Math.min(start + perBlock, lines.length);
    blocks.push(
      <RowBlock
        key={start}
        heightPx={(end - start) * rowHeight}
        text={lines.slice(start, end).join("\n")}
        tokens={tokens}
        endLine={end}
        atOnce={lines.length <= MANY_LINES || start <= perBlock}
      >
        {rows(start)}
      </RowBlock>,
    );
  }
  return (
    <div className={CODE_TEXT_CLASS[size]} style={{ minWidth: `calc(${widest + gutterChars}ch + 2.75rem)` }}>
      {blocks}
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
      <TokenText tokens={tokens ?? [{ content: text }]} />
    </div>
  );
});

export function TokenText({ tokens }: { tokens: CodeLineTokens }) {
  return (
    <span data-code-tokens className="whitespace-pre pr-3 [tab-size:4]">
      {/* Without it the line would be missing from a copied selection. */}
      {tokens.every((token) => token.content === "") && "\n"}
      {tokens.map((token, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: tokens have no identity beyond their place
        <span key={index} style={token.color ? { color: token.color } : undefined}>
          {token.content}
        </span>
      ))}
    </span>
  );
}
