import { createContext, type ReactNode, use } from "react";
import { Markdown } from "#rich-text/markdown/markdown.tsx";

/** What the pieces of a tool call reach of the screen around them. What is missing isn't offered. */
export interface Presentation {
  renderMarkdown(text: string): ReactNode;
  openFile?(path: string, options?: { toolCallId?: string }): void;
  canOpenFile?(path: string): boolean;
  openWebPage?(url: string, text?: string): void;
  openSubAgent?(toolCallId: string): void;
  startConversation?(start: { question: string }): void;
}

const PresentationContext = createContext<Partial<Presentation>>({});

/** Adds to what the provider above offers. */
export function PresentationProvider({
  value,
  children,
}: {
  value: Partial<Presentation>;
  children: ReactNode;
}) {
  return (
    <PresentationContext value={{ ...use(PresentationContext), ...value }}>{children}</PresentationContext>
  );
}

export function usePresentation(): Presentation {
  return { renderMarkdown: compactMarkdown, ...use(PresentationContext) };
}

function compactMarkdown(text: string): ReactNode {
  return <Markdown text={text} size="compact" />;
}
