/*
 * Searches one PDF for the typed text and scrolls to what it finds. Enter starts a search over all
 * pages and shows its first result; the two arrow buttons then step through the results that the
 * search plugin holds. Only the query is kept here, while the results and the active index come
 * from the plugin's state. Each way to a result ends in `show`.
 */
import { ignore, type SearchResult } from "@embedpdf/models";
import { useScroll } from "@embedpdf/plugin-scroll/react";
import { useSearch } from "@embedpdf/plugin-search/react";
import { ChevronDown, ChevronUp, Search, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { IconButton } from "#ui/icon-button.tsx";
import { Separator } from "#ui/separator.tsx";
import { TextInput } from "#ui/text-input.tsx";

/** Covers the toolbar for as long as somebody searches. */
export function PdfSearchBar({ documentId, onClose }: { documentId: string; onClose: () => void }) {
  const { t } = useTranslation("pdf");
  const { provides: search, state } = useSearch(documentId);
  const { provides: scroll } = useScroll(documentId);
  const [query, setQuery] = useState("");
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => input.current?.focus(), []);
  // Ends the search when the bar goes away, or when the plugin hands out another capability.
  useEffect(() => () => search?.stopSearch(), [search]);

  function find(): void {
    search?.searchAllPages(query).wait(({ results }) => show(results[0]), ignore);
  }

  function show(result: SearchResult | undefined): void {
    // Nothing was found, or a button got no index from the plugin and asked for result -1.
    if (!result) return;
    // A result that runs over a line break has several boxes. Boxes at (300, 100) and (50, 115)
    // give the point (50, 100), the upper left of them all. Results count pages from 0 and the
    // scroller from 1.
    scroll?.scrollToPage({
      pageNumber: result.pageIndex + 1,
      pageCoordinates: {
        x: Math.min(...result.rects.map(({ origin }) => origin.x)),
        y: Math.min(...result.rects.map(({ origin }) => origin.y)),
      },
      alignY: 50,
    });
  }

  return (
    <div className="absolute inset-0 flex items-center gap-1 bg-background px-2">
      <TextInput
        ref={input}
        size="sm"
        icon={Search}
        className="min-w-0"
        aria-label={t("search")}
        placeholder={t("searchPlaceholder")}
        value={query}
        onValueChange={setQuery}
        onKeyDown={(event) => {
          // While an input method is composing, Enter accepts a suggestion and Escape drops it;
          // neither is meant for the search.
          if (event.nativeEvent.isComposing) return;
          if (event.key === "Enter" && query) find();
          if (event.key === "Escape") onClose();
        }}
      />
      {state.results.length > 0 && (
        <>
          <Separator vertical className="mx-1 my-3" />
          <span className="shrink-0 px-1 text-muted-foreground tabular-nums">
            {state.activeResultIndex + 1} / {state.total}
          </span>
          <IconButton
            icon={ChevronUp}
            size="xs"
            label={t("previousResult")}
            disabled={state.activeResultIndex <= 0}
            onClick={() => show(state.results[search?.previousResult() ?? -1])}
          />
          <IconButton
            icon={ChevronDown}
            size="xs"
            label={t("nextResult")}
            disabled={state.activeResultIndex >= state.total - 1}
            onClick={() => show(state.results[search?.nextResult() ?? -1])}
          />
        </>
      )}
      <IconButton icon={X} size="xs" label={t("close")} onClick={onClose} />
    </div>
  );
}
