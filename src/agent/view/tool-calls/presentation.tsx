import { createContext, type ReactNode, use, useMemo } from "react";
import type { EditedFileDiff } from "#file/viewer/viewer-target.ts";
import type { TakeLineComment } from "#rich-text/diff/line-comment.tsx";
import { Markdown } from "#rich-text/markdown/markdown.tsx";

/** What the pieces of a tool call reach of the screen around them. What is missing isn't offered. */
export interface Presentation {
  renderMarkdown(text: string): ReactNode;
  openFile?(path: string, options?: { toolCallId?: string }): void;
  canOpenFile?(path: string): boolean;
  openDiff?(files: EditedFileDiff[], selectedPath?: string): void;
  openWebPage?(url: string, text?: string): void;
  openPluginUri?(uri: string, title?: string): void;
  openSubAgent?(toolCallId: string): void;
  /** The slash commands that the agent knows. */
  commands?: readonly string[];
  onLineComment?: TakeLineComment;
  startConversation?(start: { question: string }): void;
}

const PresentationContext = createContext<Partial<Presentation>>({});

/** Adds to what the provider above offers. Give it the same value as long as nothing changes: everything below reads it. */
export function PresentationProvider({
  value,
  children,
}: {
  value: Partial<Presentation>;
  children: ReactNode;
}) {
  const outer = use(PresentationContext);
  const merged = useMemo(() => ({ ...outer, ...value }), [outer, value]);
  return <PresentationContext value={merged}>{children}</PresentationContext>;
}

export function usePresentation(): Presentation {
  return { renderMarkdown: compactMarkdown, ...use(PresentationContext) };
}

function compactMarkdown(text: string): ReactNode {
  return <Markdown text={text} size="compact" />;
}
