import { type CodeLineTokens, readCodeTokens } from "./code-tokens.ts";
import { displayWidth } from "./display-width.ts";
import { useCodeColorScheme } from "./highlight-settings.tsx";
import type { CodeColorScheme } from "./highlighter.ts";

export type CodeSize = "default" | "compact";

export const CODE_ROW_HEIGHT_PX: Record<CodeSize, number> = { default: 24, compact: 20 };
export const CODE_TEXT_CLASS: Record<CodeSize, string> = {
  default: "font-mono text-sm leading-6",
  compact: "font-mono text-xs leading-5",
};

const AREA_HEIGHT_PX = 320;

export interface CodeViewProps {
  language: string;
  code: string;
  size?: CodeSize;
  /** The code is still being written. */
  textGrowing?: boolean;
  colorScheme?: CodeColorScheme;
}

/** Numbered, coloured lines. Waits (suspends) while their language loads. */
export function CodeView({ language, code, size = "default", textGrowing, colorScheme }: CodeViewProps) {
  const lines = withoutTrailingBlanks(
    readCodeTokens(language, code, useCodeColorScheme(colorScheme), textGrowing),
  );
  const gutterChars = Math.max(2, String(lines.length).length);
  const rowHeight = CODE_ROW_HEIGHT_PX[size];
  const perChunk = Math.ceil(AREA_HEIGHT_PX / rowHeight);
  const row = (tokens: CodeLineTokens, index: number) => (
    <CodeLine key={index} tokens={tokens} lineNumber={index + 1} gutterChars={gutterChars} />
  );
  if (lines.length <= perChunk) return <div className={CODE_TEXT_CLASS[size]}>{lines.map(row)}</div>;

  const chunks = [];
  for (let start = 0; start < lines.length; start += perChunk) {
    const chunk = lines.slice(start, start + perChunk);
    chunks.push(
      <div
        key={start}
        className="[content-visibility:auto]"
        style={{ containIntrinsicHeight: chunk.length * rowHeight }}
      >
        {chunk.map((tokens, index) => row(tokens, start + index))}
      </div>,
    );
  }
  // Chunks that the page skips have no width, so the widest line is told; else the sideways scroll would jump.
  const widest = Math.max(...lines.map(lineWidth));
  return (
    <div className={CODE_TEXT_CLASS[size]} style={{ minWidth: `calc(${widest + gutterChars}ch + 2.75rem)` }}>
      {chunks}
    </div>
  );
}

interface CodeLineProps {
  tokens: CodeLineTokens;
  lineNumber: number;
  gutterChars: number;
}

export function CodeLine({ tokens, lineNumber, gutterChars }: CodeLineProps) {
  return (
    <div className="flex min-h-[1lh] w-max min-w-full">
      <span
        className="sticky left-0 shrink-0 select-none bg-code pr-3 pl-3 text-right text-muted-foreground"
        style={{ width: `calc(${gutterChars}ch + 1.5rem)` }}
        aria-hidden
      >
        {lineNumber}
      </span>
      <TokenText tokens={tokens} />
    </div>
  );
}

export function TokenText({ tokens }: { tokens: CodeLineTokens }) {
  return (
    <span data-code-tokens className="whitespace-pre pr-3 [tab-size:4]">
      {tokens.map((token, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: tokens have no identity beyond their place
        <span key={index} style={token.color ? { color: token.color } : undefined}>
          {token.content}
        </span>
      ))}
    </span>
  );
}

function withoutTrailingBlanks(lines: CodeLineTokens[]): CodeLineTokens[] {
  let end = lines.length;
  while (end > 0 && lines[end - 1]?.every((token) => token.content.trim() === "")) end--;
  return end === lines.length ? lines : lines.slice(0, end);
}

function lineWidth(tokens: CodeLineTokens): number {
  let column = 0;
  for (const token of tokens) column += displayWidth(token.content, column);
  return column;
}
