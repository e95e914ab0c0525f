import type { ComponentProps } from "react";
import { ExternalLink, LINK_CLASS } from "#rich-text/markdown/external-link.tsx";
import { usePresentation } from "../tool-calls/presentation.tsx";

/** A link in what an agent or a user has written: a file of the workspace opens beside the conversation. */
export function TextLink(props: ComponentProps<typeof ExternalLink>) {
  const { openFile, canOpenFile } = usePresentation();
  const path = props.href && filePathOfLink(props.href);
  if (!openFile || !path || !canOpenFile?.(path)) return <ExternalLink {...props} />;
  return (
    <button type="button" className={LINK_CLASS} title={props.title ?? path} onClick={() => openFile(path)}>
      {props.children}
    </button>
  );
}

/**
 * Agents add the line to a file's path as "#L12" or ":12". Where the extension comes only behind such a letter, that is
 * part of the name.
 */
export function filePathOfLink(href: string): string | undefined {
  if (/^([a-z][a-z\d+.-]+:|\/\/|[#?])/i.test(href)) return undefined;
  const path = href.replace(/(?<=\.\w+)[?#].*$|[?#][^.]*$/, "").replace(/(:\d+){1,2}$/, "");
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
