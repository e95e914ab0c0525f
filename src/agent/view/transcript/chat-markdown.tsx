/*
 * Sets up the Markdown renderer for the transcript, with toasts as notices, the configured asset
 * address and the chat's own links.
 */
import type { HighlightNotify } from "#rich-text/code/highlight-settings.tsx";
import { Markdown, type MarkdownComponents, type MarkdownProps } from "#rich-text/markdown/markdown.tsx";
import { useAppConfig } from "#service-client/app-config.tsx";
import { toast } from "#ui/toast.tsx";
import { TextLink } from "./text-link.tsx";

const toastNotifier: HighlightNotify = {
  success: (text) => toast.success(text),
  error: (text) => toast.error(text),
};

export const CHAT_COMPONENTS: MarkdownComponents = { htmlTags: { a: TextLink } };

/** The transcript's text. */
export function ChatMarkdown(props: MarkdownProps) {
  const { assetPrefix } = useAppConfig();
  // The caller's props come last and win. Passing components replaces the whole default set, so
  // callers who want to add to it spread CHAT_COMPONENTS themselves.
  return (
    <Markdown
      notify={toastNotifier}
      remoteDistBaseUrl={assetPrefix}
      components={CHAT_COMPONENTS}
      {...props}
    />
  );
}
