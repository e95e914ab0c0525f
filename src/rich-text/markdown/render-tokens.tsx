import type { MarkdownIt, Token } from "markdown-it";
import { type ComponentType, createElement, type ReactNode } from "react";

export interface TokenProps {
  key: string;
  className?: string;
  [attribute: string]: unknown;
}

export type TokenRenderer = (
  token: Token,
  props: TokenProps,
  children: ReactNode[],
  options: MarkdownIt["options"],
) => ReactNode | ReactNode[];

// biome-ignore lint/suspicious/noExplicitAny: each element takes its own attributes
export type HtmlTagComponents = Record<string, ComponentType<any>>;

interface RenderSettings {
  renderers: Record<string, TokenRenderer>;
  htmlTags: HtmlTagComponents;
  classNames: Record<string, string>;
  options: MarkdownIt["options"];
}

/** Walks a parser's tokens and answers elements; nothing in them is ever taken for markup. */
export function renderMarkdownTokens(tokens: Token[], settings: RenderSettings): ReactNode[] {
  const elements: ReactNode[] = [];
  for (let index = 0; index < tokens.length; index++) {
    const token = tokens[index];
    if (!token || token.nesting < 0) continue;
    const first = index + 1;
    if (token.nesting > 0) index = closingIndex(tokens, index);
    const inner = token.nesting > 0 ? tokens.slice(first, index) : (token.children ?? []);
    const children = renderMarkdownTokens(inner, settings);
    const rendered = renderToken(token, children, `${token.tag || token.type}-${elements.length}`, settings);
    if (Array.isArray(rendered)) elements.push(...rendered);
    else elements.push(rendered);
  }
  return elements;
}

function closingIndex(tokens: Token[], opening: number): number {
  let depth = 0;
  for (let index = opening; index < tokens.length; index++) {
    depth += tokens[index]?.nesting ?? 0;
    if (depth === 0) return index;
  }
  return tokens.length;
}

function renderToken(
  token: Token,
  children: ReactNode[],
  key: string,
  { renderers, htmlTags, classNames, options }: RenderSettings,
): ReactNode | ReactNode[] {
  const props: TokenProps = { ...attributesOf(token), key, className: classNames[token.tag] };
  // Each paragraph, list and table runs as its own first word does: from the right in Arabic and Hebrew.
  if (token.level === 0 && token.nesting > 0) props.dir = "auto";
  const component = htmlTags[token.tag];
  if (component && !token.hidden) return createElement(component, props, ...children);
  const renderer = renderers[token.type];
  if (renderer) return renderer(token, props, children, options);
  // The paragraph of a tight list item has no element of its own.
  if (token.hidden) return children;
  return token.tag ? createElement(token.tag, props, ...children) : token.content;
}

function attributesOf(token: Token): Record<string, unknown> {
  const attributes: Record<string, unknown> = {};
  for (const [name, value] of token.attrs ?? []) {
    attributes[name] = name === "style" ? styleOf(String(value)) : value;
  }
  return attributes;
}

/** The parser's only style is the alignment of table cells. */
function styleOf(text: string): Record<string, string> {
  const style: Record<string, string> = {};
  for (const declaration of text.split(";")) {
    const [name, value] = declaration.split(":");
    if (!name || !value) continue;
    style[name.trim().replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())] = value.trim();
  }
  return style;
}
