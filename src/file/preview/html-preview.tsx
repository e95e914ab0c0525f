import type { ReactNode } from "react";
import type { PreviewProps } from "./preview-props.ts";
import { TextPreview } from "./text-preview.tsx";

export function HtmlPreview(props: PreviewProps) {
  return <TextPreview {...props} draw={drawPage} />;
}

/** Half a page tells nothing, so a growing one shows as text. */
function drawPage(text: string, { growing }: { growing: boolean }): ReactNode {
  if (growing) return null;
  // Its scripts run, but as a stranger: neither files nor the program answer them.
  return (
    <iframe
      title="html preview"
      srcDoc={text}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      className="size-full flex-1 bg-paper"
    />
  );
}
