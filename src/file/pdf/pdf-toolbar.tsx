/*
 * Shows the controls above a PDF: search, page navigation, zoom and full screen. Page, zoom and
 * full-screen state are read from the viewer's plugins and changed by requests to them, so the
 * controls also follow changes made elsewhere, such as by scrolling. Only two things are kept
 * here: whether the search bar is open, and the page number being typed.
 */
import { useFullscreen } from "@embedpdf/plugin-fullscreen/react";
import { useScroll } from "@embedpdf/plugin-scroll/react";
import { useZoom, ZoomMode } from "@embedpdf/plugin-zoom/react";
import { ChevronDown, ChevronUp, Maximize, Minimize, Search, ZoomIn, ZoomOut } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#ui/button.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { Menu, MenuItem, MenuSeparator } from "#ui/menu.tsx";
import { Separator } from "#ui/separator.tsx";
import { TextInput } from "#ui/text-input.tsx";
import { PdfSearchBar } from "./pdf-search-bar.tsx";

/**
 * Factors, not percentages: 1 is the page at 100%.
 */
const ZOOM_LEVELS = [0.5, 0.75, 1, 1.25, 1.5];

interface PieceProps {
  documentId: string;
}

export function PdfToolbar({ documentId }: PieceProps) {
  const { t } = useTranslation("pdf");
  // Takes no document id, unlike the scroll and zoom hooks.
  const { provides: screen, state } = useFullscreen();
  // While this is true the row of controls is inert, so that Tab can't reach what the search bar
  // covers. The bar is rendered beside that row, not in it, or it would be inert too. Closing
  // unmounts it, which also stops its search.
  const [isSearching, setSearching] = useState(false);
  return (
    <div className="@container relative shrink-0 border-b">
      <div
        className="flex h-10 items-center gap-1 overflow-x-auto px-2 [scrollbar-width:none]"
        inert={isSearching}
      >
        <Button variant="ghost" size="xs" icon={Search} onClick={() => setSearching(true)}>
          <span className="@max-sm:sr-only">{t("search")}</span>
        </Button>
        <Separator vertical className="mx-1 my-3" />
        <PdfPageNavigation documentId={documentId} />
        <span className="ml-auto" />
        <PdfZoomControl documentId={documentId} />
        <IconButton
          icon={state.isFullscreen ? Minimize : Maximize}
          size="xs"
          label={t(state.isFullscreen ? "exitFullscreen" : "enterFullscreen")}
          onClick={() => screen?.toggleFullscreen()}
        />
      </div>
      {isSearching && <PdfSearchBar documentId={documentId} onClose={() => setSearching(false)} />}
    </div>
  );
}

/**
 * The field shows `typed` while it is set and the current page otherwise. An emptied field holds
 * an empty string and stays empty, as `??` replaces only a missing value. Anything but digits is
 * dropped on input: "1a2" becomes "12".
 */
function PdfPageNavigation({ documentId }: PieceProps) {
  const { t } = useTranslation("pdf");
  const {
    provides: scroll,
    state: { currentPage, totalPages },
  } = useScroll(documentId);
  /** What is being typed; otherwise the field tells the page. */
  const [typed, setTyped] = useState<string>();
  return (
    <>
      <IconButton
        icon={ChevronUp}
        size="xs"
        label={t("prevPage")}
        disabled={currentPage <= 1}
        onClick={() => scroll?.scrollToPreviousPage()}
      />
      <IconButton
        icon={ChevronDown}
        size="xs"
        label={t("nextPage")}
        disabled={currentPage >= totalPages}
        onClick={() => scroll?.scrollToNextPage()}
      />
      <Separator vertical className="mx-1 my-3" />
      <TextInput
        size="sm"
        inputMode="numeric"
        aria-label={t("page")}
        className="w-12 shrink-0 tabular-nums"
        value={typed ?? String(currentPage)}
        onValueChange={(text) => setTyped(text.replace(/\D/g, ""))}
        onBlur={() => setTyped(undefined)}
        onKeyDown={(event) => {
          if (event.key !== "Enter") return;
          // With nothing typed this is NaN, and with an emptied field 0; both fail the range check
          // below, so Enter then only leaves the field.
          const pageNumber = Number(typed);
          // Leaving the field clears `typed`, so it shows the current page again even if the
          // number is refused: 15 in a document of 12 pages scrolls nowhere.
          event.currentTarget.blur();
          if (pageNumber >= 1 && pageNumber <= totalPages) {
            scroll?.scrollToPage({ pageNumber, behavior: "instant" });
          }
        }}
      />
      <span className="shrink-0 px-1 text-muted-foreground tabular-nums">/ {totalPages}</span>
    </>
  );
}

function PdfZoomControl({ documentId }: PieceProps) {
  const { t } = useTranslation("pdf");
  // The zoom level in `state` is a factor like those in `ZOOM_LEVELS`. After fitting to page or
  // width it can lie between them, so the button shows the level itself and not a chosen menu
  // item.
  const { provides: zoom, state } = useZoom(documentId);
  return (
    <>
      <IconButton icon={ZoomOut} size="xs" label={t("zoomOut")} onClick={() => zoom?.zoomOut()} />
      <Menu
        align="center"
        trigger={
          <Button variant="ghost" size="xs" className="tabular-nums">
            {inPercent(state.currentZoomLevel)}
          </Button>
        }
      >
        <MenuItem onSelect={() => zoom?.requestZoom(ZoomMode.FitPage)}>{t("fitPage")}</MenuItem>
        <MenuItem onSelect={() => zoom?.requestZoom(ZoomMode.FitWidth)}>{t("fitWidth")}</MenuItem>
        <MenuSeparator />
        {ZOOM_LEVELS.map((level) => (
          <MenuItem key={level} onSelect={() => zoom?.requestZoom(level)}>
            {inPercent(level)}
          </MenuItem>
        ))}
      </Menu>
      <IconButton icon={ZoomIn} size="xs" label={t("zoomIn")} onClick={() => zoom?.zoomIn()} />
    </>
  );
}

function inPercent(level: number): string {
  // Cuts off instead of rounding: 0.758 shows as 75%, and 0.999 as 99%, not yet 100%.
  return `${Math.trunc(level * 100)}%`;
}
