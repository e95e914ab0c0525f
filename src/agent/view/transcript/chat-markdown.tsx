import { toast } from "#ui/toast.tsx";
import type { HighlightNotify } from "../code/highlight-settings.tsx";
import { Markdown, type MarkdownProps } from "../markdown/markdown.tsx";

const toastNotifier: HighlightNotify = {
  success: (text) => toast.success(text),
  error: (text) => toast.error(text),
};

/** The transcript's text. */
export function ChatMarkdown(props: MarkdownProps) {
  return <Markdown notify={toastNotifier} {...props} />;
}
