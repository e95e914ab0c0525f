/*
 * Shows an address field above a web page that the host draws through renderWebPage. The host
 * hands back controls for the buttons and reports where the page has gone. The tab's target keeps
 * the address it was opened with, while the reported place follows the links, and open() compares
 * what was typed with both to choose between reloading, giving the tab a new target and mounting
 * the page again. Without a renderer or an http address an empty state is shown.
 */
import { ArrowLeft, ArrowRight, ExternalLink, FileText, Globe, RotateCw } from "lucide-react";
import { useCallback, useState } from "react";
import { useTranslation } from "react-i18next";
import { useAppConfig, type WebPageControls, type WebPageNavigation } from "#service-client/app-config.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { TextInput } from "#ui/text-input.tsx";
import { useFileViewerStore } from "./file-viewer-store.ts";
import type { FileViewerTarget } from "./viewer-target.ts";

type WebTarget = Extract<FileViewerTarget, { kind: "web" }>;

/** Where people run what they are building, which speaks no https. */
const OWN_MACHINE = /^(localhost|127(\.\d+){3}|0\.0\.0\.0|\[::1\])(?=[:/?#]|$)/i;

/** A web page with its address, by way of what the host offers. */
export function BrowserTab({ id, target: { url, text } }: { id: string; target: WebTarget }) {
  const { t } = useTranslation("agent");
  const { renderWebPage } = useAppConfig();
  const replaceTab = useFileViewerStore((state) => state.replaceTab);
  const setWebPageTitle = useFileViewerStore((state) => state.setWebPageTitle);
  // What stands in the field. It is a draft until submitted, and the next navigation overwrites
  // it.
  const [address, setAddress] = useState(url);
  const [controls, setControls] = useState<WebPageControls | null>(null);
  const [place, setPlace] = useState<WebPageNavigation>();
  // Serves as the key around the page. Raising it mounts the page anew at the target's address,
  // which is needed when that address itself hasn't changed.
  const [visit, setVisit] = useState(0);
  // Keeps its identity while the tab's id stays the same. A navigation without a title leaves the
  // former title in the store.
  const keepPlace = useCallback(
    (navigation: WebPageNavigation) => {
      setPlace(navigation);
      setAddress(navigation.url);
      if (navigation.title) setWebPageTitle(id, navigation.title);
    },
    [id, setWebPageTitle],
  );
  // Until the host reports the first navigation, the target's address stands in.
  const current = place?.url ?? url;
  const showContent = text ? () => replaceTab(id, { kind: "content", title: url, text }) : undefined;

  function open() {
    const wanted = address.trim();
    if (!wanted) return;
    const hasScheme = /^[a-z][a-z\d+.-]*:/i.test(wanted) && !/^[^/]*:\d/.test(wanted);
    const next = hasScheme ? wanted : `${OWN_MACHINE.test(wanted) ? "http" : "https"}://${wanted}`;
    // Anything else would run with the program's own rights.
    if (!/^https?:\/\//i.test(next)) return;
    if (URL.parse(next)?.href === URL.parse(current)?.href) controls?.reload();
    else if (next !== url) replaceTab(id, { kind: "web", url: next });
    // Links have led elsewhere since.
    else setVisit(visit + 1);
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <form
        className="flex h-11 shrink-0 items-center gap-1 border-b px-2.5"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load the whole app again.
          event.preventDefault();
          open();
        }}
      >
        <IconButton
          icon={ArrowLeft}
          size="xs"
          label={t("file.browserBack")}
          disabled={!place?.canGoBack}
          onClick={() => controls?.goBack()}
        />
        <IconButton
          icon={ArrowRight}
          size="xs"
          label={t("file.browserForward")}
          disabled={!place?.canGoForward}
          onClick={() => controls?.goForward()}
        />
        <IconButton
          icon={RotateCw}
          size="xs"
          label={t("file.browserReload")}
          disabled={!url}
          onClick={() => controls?.reload()}
        />
        <TextInput
          // Whoever opens an empty tab goes on by typing.
          autoFocus={!url}
          value={address}
          onValueChange={setAddress}
          placeholder={t("file.browserUrlPlaceholder")}
          aria-label={t("file.browserUrlPlaceholder")}
          className="min-w-0 flex-1"
        />
        {showContent && (
          <IconButton icon={FileText} size="xs" label={t("file.browserShowContent")} onClick={showContent} />
        )}
        {current && (
          <IconButton
            icon={ExternalLink}
            size="xs"
            label={t("file.browserOpenExternal")}
            onClick={() => window.open(current, "_blank", "noreferrer")}
          />
        )}
      </form>
      {url && renderWebPage && /^https?:\/\//i.test(url) ? (
        <div key={visit} className="min-h-0 flex-1">
          {renderWebPage({
            url,
            onControlsReady: setControls,
            onNavigate: keepPlace,
            onShowContent: showContent,
          })}
        </div>
      ) : (
        <EmptyState
          icon={Globe}
          title={t("file.browserEmptyTitle")}
          description={t("file.browserEmptyHint")}
          className="m-auto"
        />
      )}
    </div>
  );
}
