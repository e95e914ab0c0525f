import type { MouseEvent, ReactNode } from "react";
import { ExternalLink } from "#rich-text/markdown/external-link.tsx";
import { Markdown, type MarkdownComponents } from "#rich-text/markdown/markdown.tsx";
import { useAppConfig } from "#service-client/app-config.tsx";
import { VirtualRows } from "#ui/virtual-rows.tsx";
import { useFileViewerStore } from "../viewer/file-viewer-store.ts";
import { markdownSections } from "./markdown-sections.ts";
import type { PreviewProps } from "./preview-props.ts";
import { Following, TextPreview } from "./text-preview.tsx";

export function MarkdownPreview(props: PreviewProps) {
  return <TextPreview {...props} draw={drawMarkdown} />;
}

/** Beyond this, only the sections near the screen are drawn. */
const LONG_PAGE_LETTERS = 20_000;
/** A guess that serves until a section has been drawn. */
const LETTERS_PER_PX = 4;

function drawMarkdown(text: string, { growing }: { growing: boolean }): ReactNode {
  if (text.length > LONG_PAGE_LETTERS && !growing)
    return (
      <VirtualRows
        rows={markdownSections(text)}
        rowKey={(_, index) => index}
        rowHeight={(section) => section.length / LETTERS_PER_PX}
        overscan={1}
        className="flex-1 py-4"
      >
        {(section) => (
          <div className="px-6 pb-3">
            <Page text={section} growing={false} />
          </div>
        )}
      </VirtualRows>
    );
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
