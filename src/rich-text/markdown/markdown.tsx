import type { MarkdownIt, Token } from "markdown-it";
import { memo, type ReactNode, useMemo } from "react";
import { CodeCard } from "../code/code-card.tsx";
import { type HighlightNotify, HighlightSettingsProvider } from "../code/highlight-settings.tsx";
import type { CodeColorScheme } from "../code/highlighter.ts";
import { blockFingerprint, splitIntoBlocks } from "./blocks.ts";
import { COMPACT_ELEMENT_CLASSES, ELEMENT_CLASSES, ROOT_CLASSES } from "./element-classes.ts";
import { ExternalLink } from "./external-link.tsx";
import { GROWTH_DOT, getMarkdownParser, type MarkdownOptions } from "./parser.ts";
import { Picture } from "./picture.tsx";
import { type HtmlTagComponents, renderMarkdownTokens, type TokenRenderer } from "./render-tokens.tsx";
import { ScrollableTable } from "./scrollable-table.tsx";

export type MarkdownSize = "default" | "compact";

export interface MarkdownProps {
  text: string;
  components?: { htmlTags?: HtmlTagComponents };
  markdownOptions?: MarkdownOptions;
  className?: string;
  notify?: HighlightNotify;
  /** Draws block by block, and only those again that have changed. */
  incremental?: boolean;
  /** The text is still being written; a dot follows its last word. */
  textGrowing?: boolean;
  colorScheme?: CodeColorScheme;
  size?: MarkdownSize;
}

/** The one renderer of rich text. */
export const Markdown = memo(function Markdown({
  text,
  components,
  markdownOptions,
  className = "",
  notify,
  incremental = false,
  textGrowing = false,
  colorScheme,
  size = "default",
}: MarkdownProps) {
  const parser = useMemo(() => getMarkdownParser(markdownOptions), [markdownOptions]);
  const render = useMemo(
    () => createMarkdownRenderer({ parser, htmlTags: components?.htmlTags, size, textGrowing }),
    [parser, components, size, textGrowing],
  );
  const tokens = useMemo(() => parser.parse(text, { textGrowing }), [parser, text, textGrowing]);
  return (
    <HighlightSettingsProvider notify={notify} colorScheme={colorScheme}>
      <div className={`${ROOT_CLASSES[size]} ${className}`}>
        {incremental
          ? splitIntoBlocks(tokens).map((block, index) => (
              <MarkdownBlock
                // biome-ignore lint/suspicious/noArrayIndexKey: a block of growing text keeps its place
                key={index}
                tokens={block}
                fingerprint={blockFingerprint(block)}
                render={render}
              />
            ))
          : render(tokens)}
      </div>
    </HighlightSettingsProvider>
  );
});

type MarkdownRenderer = (tokens: Token[]) => ReactNode[];

interface MarkdownBlockProps {
  tokens: Token[];
  fingerprint: string;
  render: MarkdownRenderer;
}

const MarkdownBlock = memo(
  ({ tokens, render }: MarkdownBlockProps) => render(tokens),
  (before, after) => before.fingerprint === after.fingerprint && before.render === after.render,
);

const HTML_TAGS: HtmlTagComponents = { a: ExternalLink, table: ScrollableTable };

export function createMarkdownRenderer({
  parser,
  htmlTags,
  size = "default",
  textGrowing = false,
}: {
  parser: MarkdownIt;
  htmlTags?: HtmlTagComponents;
  size?: MarkdownSize;
  textGrowing?: boolean;
}): MarkdownRenderer {
  const settings = {
    renderers: { ...TEXT_RENDERERS, fence: fenceRenderer(size, textGrowing) },
    htmlTags: { ...HTML_TAGS, ...htmlTags },
    classNames: size === "compact" ? COMPACT_ELEMENT_CLASSES : ELEMENT_CLASSES,
    options: parser.options,
  };
  return (tokens) => renderMarkdownTokens(tokens, settings);
}

const TEXT_RENDERERS: Record<string, TokenRenderer> = {
  text: (token) => token.content,
  inline: (_, __, children) => children,
  html_block: (token) => token.content,
  html_inline: (token) => token.content,
  hardbreak: (_, { key }) => <br key={key} />,
  softbreak: (_, { key }, __, options) => (options.breaks ? <br key={key} /> : "\n"),
  code_inline: (token, { key, className }) => (
    <code key={key} className={className}>
      {token.content}
    </code>
  ),
  code_block: (token, { key }) => (
    <pre key={key} className="overflow-x-auto rounded-lg bg-code p-3 font-mono text-xs leading-5">
      {token.content}
    </pre>
  ),
  image: (token, { key, className, src, title }) => (
    <Picture
      key={key}
      className={className}
      src={String(src)}
      title={title as string | undefined}
      alt={token.content}
    />
  ),
  [GROWTH_DOT]: (_, { key }) => (
    <span key={key} className="ml-1.5 inline-block size-2 rounded-full bg-brand align-[0.1em]" aria-hidden />
  ),
};

function fenceRenderer(size: MarkdownSize, textGrowing: boolean): TokenRenderer {
  return (token, { key }) => {
    const language = token.info.trim().split(/\s+/)[0] ?? "";
    if (language === "markdown") return <Markdown key={key} text={token.content} size={size} />;
    if (token.content === "") return null;
    return (
      <CodeCard
        key={key}
        language={language}
        code={token.content}
        size={size}
        textGrowing={textGrowing && isOpenFence(token)}
      />
    );
  };
}

/** The lines of an open fence are its first one and its content; a closed one has its last line besides. */
function isOpenFence(token: Token): boolean {
  if (!token.map) return false;
  const [first, end] = token.map;
  const contentLines = token.content.split("\n").length - (token.content.endsWith("\n") ? 1 : 0);
  return end - first === contentLines + 1;
}
