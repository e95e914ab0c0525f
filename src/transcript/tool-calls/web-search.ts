/** Web searches answer in one of two forms, whatever the agent calls them. */
import { isPlainObject, nonEmptyString } from "../values.ts";
import { contentText, type ToolCallContent } from "./readers.ts";

export interface WebSearchResult {
  title: string;
  link?: string;
  snippet?: string;
  date?: string;
}

export function isWebSearchResult(
  title: string | undefined,
  content: ToolCallContent[] | undefined,
): boolean {
  // The title alone is enough, so a search that has no results yet is recognised too.
  if (title && /web[_-]search/i.test(title)) return true;
  // The plain text test comes first and spares other answers the parsing. The word alone doesn't
  // decide: at least one result must be readable.
  return (contentText(content)?.includes('"organic"') ?? false) && parseWebSearchResults(content).length > 0;
}

export function parseWebSearchResults(content: ToolCallContent[] | undefined): WebSearchResult[] {
  const text = contentText(content);
  if (!text) return [];
  // An empty `organic` list gives [], which is an answer and stops here. Only undefined, for text
  // that isn't such a record, leads on to the text form.
  return resultsOfJson(text) ?? resultsOfText(text);
}

/** A record that names its results `organic`, possibly carried as the text of another record. */
function resultsOfJson(text: string): WebSearchResult[] | undefined {
  let value = parseJson(text);
  // Unwraps one level only: {"text": "{\"organic\": []}"} is read, a record wrapped twice is not.
  if (isPlainObject(value) && !("organic" in value) && typeof value.text === "string") {
    value = parseJson(value.text);
  }
  if (!isPlainObject(value) || !Array.isArray(value.organic)) return undefined;
  return value.organic.filter(isPlainObject).flatMap((entry) => {
    if (typeof entry.title !== "string") return [];
    return {
      title: entry.title,
      link: nonEmptyString(entry.link),
      snippet: nonEmptyString(entry.snippet),
      date: nonEmptyString(entry.date),
    };
  });
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const LONGEST_SNIPPET = 500;

/** Blocks of lines that begin with "Title:". */
function resultsOfText(text: string): WebSearchResult[] {
  if (!/^Title:\s*/m.test(text)) return [];
  // The lookahead keeps "Title: " at the head of its block. What stands before the first title
  // becomes a block too, and falls out below for want of one.
  return text.split(/^(?=Title: )/m).flatMap((block) => {
    const field = (name: string) => {
      const value = new RegExp(`^${name}:(.*)$`, "m").exec(block)?.[1]?.trim();
      return value && value !== "N/A" ? value : undefined;
    };
    const title = field("Title");
    if (!title) return [];
    const link = field("URL");
    const published = field("Published");
    return {
      title,
      link: link && /^https?:/i.test(link) ? link : undefined,
      date: published?.includes("T") ? published.slice(0, 10) : published,
      snippet: highlightsOf(block),
    };
  });
}

function highlightsOf(block: string): string | undefined {
  // Without the marker there is no second part, and the snippet ends up undefined.
  const highlights = block.split(/^Highlights:/m)[1] ?? "";
  const lines = highlights.split("\n").map((line) => line.trim());
  const kept = lines.filter((line) => line !== "" && line !== "...");
  // Cut after joining, so the limit holds for all lines together, line breaks included.
  return kept.join("\n").slice(0, LONGEST_SNIPPET) || undefined;
}
