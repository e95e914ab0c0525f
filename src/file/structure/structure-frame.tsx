/*
 * Runs a page given as HTML in an iframe and lays a skeleton over it until the page posts
 * `STRUCTURE_READY`. The page from `structureViewerPage` posts that after a failure too, so its
 * error text also comes into sight.
 */
import { useEffect, useRef, useState } from "react";
import { SkeletonRows } from "#ui/skeleton.tsx";
import { STRUCTURE_READY } from "./structure-page.ts";

/** Shows its page once that has drawn something. */
export function StructureFrame({ fileName, srcDoc }: { fileName: string; srcDoc: string }) {
  const frame = useRef<HTMLIFrameElement>(null);
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    const listen = ({ source, data }: MessageEvent) => {
      // Other windows can post here as well, so the sender has to be this very frame.
      if (source === frame.current?.contentWindow && data === STRUCTURE_READY) setReady(true);
    };
    addEventListener("message", listen);
    return () => removeEventListener("message", listen);
  }, []);
  // The frame is there from the start, merely invisible, because its page must run before it can
  // report.
  return (
    <div className="relative min-h-0 flex-1">
      {!isReady && <SkeletonRows className="absolute inset-0 p-4" />}
      <iframe
        ref={frame}
        title={fileName}
        srcDoc={srcDoc}
        sandbox="allow-scripts allow-same-origin"
        className={`size-full ${isReady ? "" : "invisible"}`}
      />
    </div>
  );
}
