/*
 * Hands an iframe to the desktop, which loads addresses into it and reports back what happened
 * there. Mounting embeds the frame and stores the resulting `page`; that wakes the effects that
 * load `url` and pass the controls to the parent. Events return through `hear`, which tells the
 * parent of navigation and keeps the failure that decides whether the notice covers the frame.
 */
import { CircleAlert } from "lucide-react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import type { EmbeddedPage, EmbeddedPageEvent } from "#bridge/desktop.ts";
import type { WebPageProps } from "#service-client/app-config.tsx";
import { Button } from "#ui/button.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { desktop } from "../boot/log-boot-event.ts";

/** Another navigation took the place of this one, which is no failure. */
const ABORTED = -3;

/** A web page that the desktop embeds, apart from the program's own; where it can't be shown, a notice leads on. */
export function DesktopWebPage({ url, onShowContent, onControlsReady, onNavigate }: WebPageProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const [page, setPage] = useState<EmbeddedPage>();
  const [failure, setFailure] = useState<string>();

  // As an effect event it sees the latest `onNavigate`, so a new callback from the parent doesn't
  // embed the frame again.
  const hear = useEffectEvent((event: EmbeddedPageEvent) => {
    if (event.type === "loaded") {
      setFailure(undefined);
    } else if (event.type === "navigated") {
      onNavigate?.({
        url: event.url,
        title: event.title,
        canGoBack: event.canGoBack,
        canGoForward: event.canGoForward,
      });
    } else if (event.errorCode !== ABORTED) {
      const { errorCode, errorDescription } = event;
      // An empty description falls back to the code: "" with -7 gives the reason "-7".
      setFailure(errorDescription || String(errorCode));
      desktop?.log?.("webview.load.failed", { url: event.url, errorCode, errorDescription });
    }
  });

  useEffect(() => {
    if (!frame.current) return;
    // Without a desktop this is undefined; then nothing loads and no controls are handed out.
    const embedded = desktop?.embedWebPage?.(frame.current, hear);
    setPage(embedded);
    return () => embedded?.forget();
  }, []);
  useEffect(() => {
    // A failure belongs to the address before, so it must not cover the new one.
    setFailure(undefined);
    page?.load(url);
  }, [page, url]);
  useEffect(() => {
    if (!page) return;
    onControlsReady?.({ goBack: page.back, goForward: page.forward, reload: page.reload });
    // The parent must not keep controls of a page that has been forgotten or replaced.
    return () => onControlsReady?.(null);
  }, [page, onControlsReady]);

  return (
    <div className="relative size-full">
      <iframe ref={frame} title={url} className="size-full border-0 bg-white" />
      {failure && (
        <WebPageFailure
          url={url}
          reason={failure}
          onRetry={() => {
            // Uncovers the frame at once; if the reload fails as well, its event brings the notice
            // back.
            setFailure(undefined);
            page?.reload();
          }}
          onShowContent={onShowContent}
        />
      )}
    </div>
  );
}

function WebPageFailure({
  url,
  reason,
  onRetry,
  onShowContent,
}: {
  url: string;
  reason: string;
  onRetry(): void;
  onShowContent?: () => void;
}) {
  const { t } = useTranslation("desktop");
  return (
    <div role="alert" className="absolute inset-0 grid place-items-center bg-background">
      <EmptyState
        icon={CircleAlert}
        title={t("webPage.loadFailed")}
        description={t("webPage.loadFailedHint", { reason })}
      >
        <Button onClick={onRetry}>{t("webPage.retry")}</Button>
        {onShowContent && <Button onClick={onShowContent}>{t("webPage.showContent")}</Button>}
        <Button onClick={() => window.open(url, "_blank", "noopener,noreferrer")}>
          {t("webPage.openExternal")}
        </Button>
      </EmptyState>
    </div>
  );
}
