/*
 * Draws a Markdown file and ties its links and pictures to the workspace. A long, finished text is
 * split into sections for a virtual list; any other is drawn whole inside `Following`. The path of
 * the shown file travels by context, since the components for links and pictures are created by
 * the Markdown renderer and not here. Both ask `useNamedFile` whether an address means a file of
 * the workspace, and otherwise treat it as an ordinary web address.
 */
import { type ComponentProps, createContext, type MouseEvent, type ReactNode, use } from "react";
import { ExternalLink, LINK_CLASS } from "#rich-text/markdown/external-link.tsx";
import { Markdown, type MarkdownComponents } from "#rich-text/markdown/markdown.tsx";
import { MissingPicture, Picture } from "#rich-text/markdown/picture.tsx";
import { useAppConfig } from "#service-client/app-config.tsx";
import { VirtualRows } from "#ui/virtual-rows.tsx";
import { useStoredFile } from "../stored-file.ts";
import { useFileViewerStore } from "../viewer/file-viewer-store.ts";
import { filePathOfLink, resolveFrom, toWorkspaceRelative } from "../workspace-path.ts";
import { MAX_IMAGE_BYTES } from "./image-preview.tsx";
import { markdownSections } from "./markdown-sections.ts";
import type { PreviewProps } from "./preview-props.ts";
import { Following, TextPreview } from "./text-preview.tsx";

const ShownFile = createContext("");

export function MarkdownPreview(props: PreviewProps) {
  return (
    <ShownFile value={props.path}>
      <TextPreview {...props} draw={drawMarkdown} />
    </ShownFile>
  );
}

/** Beyond this, only the sections near the screen are drawn. */
const LONG_PAGE_LETTERS = 20_000;
/** A guess that serves until a section has been drawn. */
const LETTERS_PER_PX = 4;

/**
 * A growing text stays whole at any length, and a finished one up to and including 20,000 letters.
 * Beyond that, a section of 2,000 letters is first taken to be 500 pixels high.
 */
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

/**
 * Held outside the components, so that the renderer gets the same object at every render.
 */
const COMPONENTS: MarkdownComponents = { htmlTags: { a: PreviewLink, img: PreviewPicture } };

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

/** A file opens beside the text, and so does a web page on a plain click, where the host can show one. */
function PreviewLink(props: ComponentProps<typeof ExternalLink>) {
  const { renderWebPage } = useAppConfig();
  const { href = "" } = props;
  // Read without subscribing, so that changes in the store don't draw every link anew for the sake
  // of two actions.
  const { openFile, openWebPage } = useFileViewerStore.getState();
  const path = useNamedFile(href);
  if (path)
    return (
      <button type="button" className={LINK_CLASS} title={props.title ?? path} onClick={() => openFile(path)}>
        {props.children}
      </button>
    );
  function open(event: MouseEvent) {
    // Clicks with a modifier key keep what the browser does with them, such as opening a new tab,
    // and a click already handled is left alone.
    if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.shiftKey || event.altKey) return;
    event.preventDefault();
    openWebPage(href);
  }
  // Without a host that can show web pages, or for an address such as `mailto:`, no handler is set
  // and the link acts as `ExternalLink` has it.
  return <ExternalLink {...props} onClick={renderWebPage && /^https?:/i.test(href) ? open : undefined} />;
}

interface PictureTagProps {
  src: string;
  title?: string;
  className?: string;
  /** What it shows, in words */
  children?: ReactNode;
}

function PreviewPicture({ children, ...props }: PictureTagProps) {
  const path = useNamedFile(props.src);
  // The children may be one text, several or none, and this makes one string of them: `a` and `b`
  // give `ab`, and undefined gives an empty string.
  const alt = [children].flat().join("");
  return path ? <StoredPicture {...props} path={path} alt={alt} /> : <Picture {...props} alt={alt} />;
}

function StoredPicture({ path, ...props }: ComponentProps<typeof Picture> & { path: string }) {
  const { url, failure } = useStoredFile(path, MAX_IMAGE_BYTES);
  if (failure) return <MissingPicture src={path} alt={props.alt} />;
  // Nothing is drawn until there is a URL. As the key, a new URL mounts a new `Picture`, so no
  // state of the last one is carried over.
  return url && <Picture key={url} {...props} src={url} isOwn />;
}

/** The file of the workspace that an address in the text stands for: relative to the text, or whole as agents write it. */
function useNamedFile(address: string): string | undefined {
  const shownFile = use(ShownFile);
  const root = useFileViewerStore((state) => state.workspaceRoot);
  const path = filePathOfLink(address);
  // A folder has no tab.
  if (!path || path.endsWith("/")) return undefined;
  // A path that starts with a slash and loses it here is a whole path within the workspace, and is
  // taken as it comes out. One that keeps its slash, like one that was relative from the start, is
  // resolved against the shown file instead.
  const inWorkspace = toWorkspaceRelative(path, root);
  return path.startsWith("/") && !inWorkspace.startsWith("/") ? inWorkspace : resolveFrom(shownFile, path);
}
