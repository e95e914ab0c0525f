import type { HighlightNotify } from "#rich-text/code/highlight-settings.tsx";
import { Markdown, type MarkdownProps } from "#rich-text/markdown/markdown.tsx";
import { useAppConfig } from "#service-client/app-config.tsx";
import { toast } from "#ui/toast.tsx";

const toastNotifier: HighlightNotify = {
  success: (text) => toast.success(text),
  error: (text) => toast.error(text),
};

/** The transcript's text. */
export function ChatMarkdown(props: MarkdownProps) {
  const { assetPrefix } = useAppConfig();
  return <Markdown notify={toastNotifier} remoteDistBaseUrl={assetPrefix} {...props} />;
}
