import type { MouseEvent, ReactNode } from "react";
import { ExternalLink } from "#rich-text/markdown/external-link.tsx";
import { Markdown, type MarkdownComponents } from "#rich-text/markdown/markdown.tsx";
import { useAppConfig } from "#service-client/app-config.tsx";
import { useFileViewerStore } from "../viewer/file-viewer-store.ts";
import type { PreviewProps } from "./preview-props.ts";
import { Following, TextPreview } from "./text-preview.tsx";

export function MarkdownPreview(props: PreviewProps) {
  return <TextPreview {...props} draw={drawMarkdown} />;
}

function drawMarkdown(text: string, { growing }: { growing: boolean }): ReactNode {
  return (
    <Following growing={growing} className="px-6 py-4">
      <Page text={text} growing={growing} />
    </Following>
  );
}

const COMPONENTS: MarkdownComponents = { htmlTags: { a: PreviewLink } };

function Page({ text, growing }: { text: string; growing: boolean }) {
  const { assetPrefix } = useAppConfig();
  return (
    <Markdown
      text={text}
      incremental
      textGrowing={growing}
      components={COMPONENTS}
      remoteDistBaseUrl={assetPrefix}
    />
  );
}

/** A plain click opens a web page beside its text, where the host can show one. */
function PreviewLink(props: { href?: string; title?: string; children?: ReactNode }) {
  const { renderWebPage } = useAppConfig();
  const { href = "" } = props;
  const opensHere = renderWebPage && /^https?:\/\//i.test(href);
  function open(event: MouseEvent) {
    if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.shiftKey || event.altKey) return;
    event.preventDefault();
    useFileViewerStore.getState().openWebPage(href);
  }
  return <ExternalLink {...props} onClick={opensHere ? open : undefined} />;
}
