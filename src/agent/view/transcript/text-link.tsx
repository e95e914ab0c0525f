import type { ComponentProps } from "react";
import { filePathOfLink } from "#file/workspace-path.ts";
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
