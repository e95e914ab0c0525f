/*
 * Draws the results of a web search as a scrolling list. Each row shows title and host; it is a
 * link only for http and https addresses, and gains a preview card when the result has a snippet.
 * Row and card shorten addresses through the same hostnameOf.
 */
import { Globe } from "lucide-react";
import type { WebSearchResult } from "#transcript/tool-calls/web-search.ts";
import { Icon } from "#ui/icon.tsx";
import { PreviewCard } from "#ui/preview-card.tsx";
import { usePresentation } from "./presentation.tsx";

export function WebSearchResultList({ results }: { results: WebSearchResult[] }) {
  return (
    <ol className="max-h-80 overflow-y-auto">
      {results.map((result, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same page may be found twice
        <li key={index}>
          <WebSearchResultRow result={result} />
        </li>
      ))}
    </ol>
  );
}

function WebSearchResultRow({ result }: { result: WebSearchResult }) {
  // Shared by both forms of the row, so a result that can't be opened looks the same apart from
  // the hover effect.
  const content = (
    <>
      <Icon of={Globe} size={14} className="text-muted-foreground" />
      <span className="min-w-0 truncate">{result.title}</span>
      <span className="ml-auto max-w-2/5 shrink-0 truncate pl-2 text-muted-foreground text-xs">
        {result.link && hostnameOf(result.link)}
      </span>
    </>
  );
  const look = "flex h-7 min-w-0 items-center gap-2 rounded-sm px-2";
  // Only web addresses lead anywhere: a result comes from outside and may name any scheme.
  const leads = result.link && /^https?:/i.test(result.link);
  const row = leads ? (
    <a
      className={`${look} hover-fade hover:bg-tint/5`}
      href={result.link}
      target="_blank"
      rel="noopener noreferrer"
    >
      {content}
    </a>
  ) : (
    <div className={look}>{content}</div>
  );
  return result.snippet ? <PreviewCard content={<Preview {...result} />}>{row}</PreviewCard> : row;
}

function Preview({ title, snippet = "", link, date }: WebSearchResult) {
  const { renderMarkdown } = usePresentation();
  // Missing parts are dropped before joining, so a lone date or host carries no separator.
  const origin = [link && hostnameOf(link), date].filter(Boolean).join(" · ");
  return (
    <>
      <p className="mb-1 font-semibold">{title}</p>
      {renderMarkdown(snippet)}
      {origin && <p className="mt-1.5 text-muted-foreground text-xs">{origin}</p>}
    </>
  );
}

export function hostnameOf(url: string): string {
  return URL.canParse(url) ? new URL(url).hostname.replace(/^www\./, "") : url;
}
