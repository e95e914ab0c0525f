import { useEffect, useRef, useState } from "react";
import type { WebPageProps } from "#service-client/app-config.tsx";

/** A web page where no desktop can embed it: the page around it neither sees nor steers where it goes. */
export function IframeWebPage({ url, onControlsReady, onNavigate }: WebPageProps) {
  const [reloads, setReloads] = useState(0);
  useEffect(() => {
    onControlsReady?.({ goBack() {}, goForward() {}, reload: () => setReloads((count) => count + 1) });
    return () => onControlsReady?.(null);
  }, [onControlsReady]);
  const reported = useRef<string>(undefined);
  useEffect(() => {
    if (reported.current === url) return;
    reported.current = url;
    onNavigate?.({ url, title: "", canGoBack: false, canGoForward: false });
  }, [url, onNavigate]);
  return (
    <iframe
      key={reloads}
      src={url}
      title={url}
      sandbox="allow-scripts allow-same-origin allow-forms"
      referrerPolicy="no-referrer"
      className="size-full border-0"
    />
  );
}
