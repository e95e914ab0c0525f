/*
 * Turns Markdown source into React nodes: a cached parser makes tokens of the text, and a renderer
 * bound to the current components and size maps them to elements. The two steps are memoized
 * apart, so new text keeps the renderer and a changed component keeps the tokens. In incremental
 * mode the tokens are cut into top-level blocks, and a block whose tokens and renderer are
 * unchanged isn't drawn again. Fences go to components of their own, and one in the language
 * markdown comes back here as a nested text.
 */
import type { MarkdownIt, Token } from "markdown-it";
import { type ComponentType, memo, type ReactNode, useMemo } from "react";
import { CodeCard } from "../code/code-card.tsx";
import { drawableLine } from "../code/code-view.tsx";
import type { CodeColorScheme } from "../code/colour-messages.ts";
import { type HighlightNotify, HighlightSettingsProvider } from "../code/highlight-settings.tsx";
import { DiagramCard } from "../libraries/diagram.tsx";
import { FormulaBlock, InlineFormula } from "../libraries/formula.tsx";
import type { MarkdownFeatures } from "./app-tokens.ts";
import { isSameBlock, splitIntoBlocks } from "./blocks.ts";
import { COMPACT_ELEMENT_CLASSES, ELEMENT_CLASSES, ROOT_CLASSES } from "./element-classes.ts";
import { ExternalLink } from "./external-link.tsx";
import { parseMarkdown } from "./long-fences.ts";
import { GROWTH_DOT, getMarkdownParser, type MarkdownOptions } from "./parser.ts";
import { Picture } from "./picture.tsx";
import { type HtmlTagComponents, renderMarkdownTokens, type TokenRenderer } from "./render-tokens.tsx";
import { ScrollableTable } from "./scrollable-table.tsx";

export type MarkdownSize = "default" | "compact";

export interface MarkdownProps {
  text: string;
  components?: MarkdownComponents;
  markdownOptions?: MarkdownOptions;
  /** What the text may hold beyond Markdown. */
  features?: MarkdownFeatures;
  /** Where the typesetter of formulas and the renderer of diagrams lie. */
  remoteDistBaseUrl?: string;
  className?: string;
  notify?: HighlightNotify;
  /** Draws block by block, and only those again that have changed. */
  incremental?: boolean;
  /** The text is still being written; a dot follows its last word. */
  textGrowing?: boolean;
  colorScheme?: CodeColorScheme;
  size?: MarkdownSize;
}

/** Draw in place of the built-in ones. */
export interface MarkdownComponents {
  htmlTags?: HtmlTagComponents;
  /** By a fence's language. */
  codeLangs?: Record<string, ComponentType<{ rawData: string }>>;
  /**
   * A footnote_ref can turn up in any text, the other three only if their feature is switched on.
   * The name and path come without their leading / or @, while the text of a context_info is its
   * whole tag.
   */
  tokens?: {
    footnote_ref?: ComponentType<{ label: string }>;
    slash_command?: ComponentType<{ name: string }>;
    at_file?: ComponentType<{ path: string }>;
    context_info?: ComponentType<{ label: string; text: string }>;
  };
}

/** The one renderer of rich text. */
export const Markdown = memo(function Markdown({
  text,
  components,
  markdownOptions,
  features,
  remoteDistBaseUrl,
  className = "",
  notify,
  incremental = false,
  textGrowing = false,
  colorScheme,
  size = "default",
}: MarkdownProps) {
  // An equal options object made afresh still gets the same parser while that is cached, because
  // getMarkdownParser goes by content; tokens and renderer then survive too.
  const parser = useMemo(() => getMarkdownParser(markdownOptions, features), [markdownOptions, features]);
  // Components are compared by identity, so a caller that builds the object anew on each render
  // gets a new renderer, and with it all blocks are drawn again.
  const render = useMemo(
    () => createMarkdownRenderer({ parser, components, size, textGrowing, remoteDistBaseUrl }),
    [parser, components, size, textGrowing, remoteDistBaseUrl],
  );
  // The whole text is parsed at each change, in incremental mode too; only the drawing is spared.
  // The last argument becomes the parser's environment, where addGrowthDot looks for textGrowing.
  const tokens = useMemo(() => parseMarkdown(parser, text, { textGrowing }), [parser, text, textGrowing]);
  return (
    <HighlightSettingsProvider notify={notify} colorScheme={colorScheme}>
      <div className={`${ROOT_CLASSES[size]} ${className}`}>
        {incremental
          ? splitIntoBlocks(tokens).map((block, index) => (
              <MarkdownBlock
                // biome-ignore lint/suspicious/noArrayIndexKey: a block of growing text keeps its place
                key={index}
                tokens={block}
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
  render: MarkdownRenderer;
}

/**
 * Each parse makes new token objects, so memo's own comparison by identity would never hold. The
 * line map matters here: when a fence's closing line arrives its content stays the same, and only
 * the map, say [0, 2] becoming [0, 3], gets it drawn again as finished.
 */
const MarkdownBlock = memo(
  ({ tokens, render }: MarkdownBlockProps) => render(tokens),
  (before, after) => before.render === after.render && isSameBlock(before.tokens, after.tokens),
);

const HTML_TAGS: HtmlTagComponents = { a: ExternalLink, table: ScrollableTable };

interface RendererOptions {
  parser: MarkdownIt;
  components?: MarkdownComponents;
  size?: MarkdownSize;
  textGrowing?: boolean;
  remoteDistBaseUrl?: string;
}

export function createMarkdownRenderer(options: RendererOptions): MarkdownRenderer {
  const { parser, components = {}, size } = options;
  // Later entries win, so a caller's htmlTags replace the built-in link and table. Built once per
  // renderer, not per call.
  const settings = {
    renderers: {
      ...TEXT_RENDERERS,
      ...appTokenRenderers(components.tokens),
      ...formulaRenderers(options.remoteDistBaseUrl),
      fence: fenceRenderer(options),
    },
    htmlTags: { ...HTML_TAGS, ...components.htmlTags },
    classNames: size === "compact" ? COMPACT_ELEMENT_CLASSES : ELEMENT_CLASSES,
    options: parser.options,
  };
  return (tokens) => renderMarkdownTokens(tokens, settings);
}

const TEXT_RENDERERS: Record<string, TokenRenderer> = {
  text: (token) => drawableLine(token.content),
  inline: (_, __, children) => children,
  // Returned as a string, which React escapes, so a tag would appear as its source.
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
  // Nothing here sets isOwn, so a picture from another host waits for the reader's click.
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

function appTokenRenderers({
  footnote_ref: FootnoteReference,
  slash_command: SlashCommand,
  at_file: AtFile,
  context_info: ContextInfo,
}: NonNullable<MarkdownComponents["tokens"]> = {}): Record<string, TokenRenderer> {
  return {
    footnote_ref: (token, { key }) => {
      const label = labelOf(token);
      return FootnoteReference ? <FootnoteReference key={key} label={label} /> : <sup key={key}>{label}</sup>;
    },
    slash_command: ({ content }, { key }) =>
      SlashCommand ? <SlashCommand key={key} name={content} /> : `/${content}`,
    at_file: ({ content }, { key }) => (AtFile ? <AtFile key={key} path={content} /> : `@${content}`),
    context_info: (token, { key }) =>
      ContextInfo ? <ContextInfo key={key} label={labelOf(token)} text={token.content} /> : token.content,
  };
}

function labelOf({ meta }: Token): string {
  // Meta is null on a token made without a label, which gives an empty string here.
  return String(meta?.label ?? "");
}

function formulaRenderers(remoteDistBaseUrl?: string): Record<string, TokenRenderer> {
  // Also draws a double formula within a paragraph, where the div of FormulaBlock couldn't stand.
  const inline: TokenRenderer = ({ content }, { key }) => (
    <InlineFormula key={key} math={content} remoteDistBaseUrl={remoteDistBaseUrl} />
  );
  // A numbered formula carries its number in info; FormulaBlock adds the parentheses, so 1 is
  // shown as (1).
  const block: TokenRenderer = ({ type, content, info }, { key }) => (
    <FormulaBlock
      key={key}
      math={content}
      caption={type === "math_block_eqno" ? info : undefined}
      remoteDistBaseUrl={remoteDistBaseUrl}
    />
  );
  return { math_inline: inline, math_inline_double: inline, math_block: block, math_block_eqno: block };
}

function fenceRenderer({
  components,
  size,
  textGrowing = false,
  remoteDistBaseUrl,
}: RendererOptions): TokenRenderer {
  return (token, { key }) => {
    const { content } = token;
    // Only the first word counts: "ts title=a" gives "ts", and a fence without info gives an empty
    // string.
    const language = token.info.trim().split(/\s+/)[0] ?? "";
    const isGrowing = textGrowing && isOpenFence(token);
    const known = components?.codeLangs;
    // The own-property check keeps a language such as "constructor" from finding something
    // inherited. A caller's component goes before the built-in languages and gets even
    // half-written or empty content.
    const Own = known && Object.hasOwn(known, language) ? known[language] : undefined;
    if (Own) return <Own key={key} rawData={content} />;
    if (language === "markdown") {
      // The nested text starts with default options: the caller's components, features and growth
      // aren't handed down.
      return <Markdown key={key} text={content} size={size} remoteDistBaseUrl={remoteDistBaseUrl} />;
    }
    // Half a diagram can't be drawn; until its last line is there, its source shows how it grows.
    if (language === "mermaid" && !isGrowing) {
      return <DiagramCard key={key} text={content} remoteDistBaseUrl={remoteDistBaseUrl} />;
    }
    if (language === "math") {
      return <FormulaBlock key={key} math={content} remoteDistBaseUrl={remoteDistBaseUrl} />;
    }
    if (content === "") return null;
    return <CodeCard key={key} language={language} code={content} size={size} textGrowing={isGrowing} />;
  };
}

/** The lines of an open fence are its first one and its content; a closed one has its last line besides. */
function isOpenFence(token: Token): boolean {
  // Without a line map a fence counts as closed.
  if (!token.map) return false;
  const [first, end] = token.map;
  const contentLines = token.content.split("\n").length - (token.content.endsWith("\n") ? 1 : 0);
  // While "a\nb" is being written, the map spans 3 lines and the content 2, so 3 = 2 + 1 means
  // open; with its closing line the span is 4. This holds for long fences only because
  // parseMarkdown stretches their map to the restored content.
  return end - first === contentLines + 1;
}
