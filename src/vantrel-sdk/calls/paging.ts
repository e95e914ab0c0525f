/*
 * Builds the page fields of a list request and checks the numbers that callers give. `paged` looks
 * up the list's rule in `PAGES`, which names the two keys, the defaults, an optional size limit
 * and the treatment of bad values. The integer checks at the end are also exported for use on
 * their own, and throw where a value isn't a positive integer.
 */
import { VantrelError } from "../core/errors.ts";
import type { Wire } from "../core/values.ts";

export interface PageOptions {
  page?: unknown;
  pageSize?: unknown;
}

type BadPage =
  /** Sent as it is: the platform judges. */
  | "passed"
  /** The default takes its place. */
  | "replaced"
  /** Brought into range. */
  | "clamped"
  /** Fails before any call. */
  | ((option: string, value: unknown) => void);

interface PageRule {
  page: string;
  size: string;
  first?: number;
  usual: number;
  most?: number;
  bad: BadPage;
}

/** `usual` is the size that a list has when nobody asks for another. */
function rule(page: string, size: string, bad: BadPage, usual = 20, most?: number, first = 1): PageRule {
  return { page, size, bad, usual, most, first };
}

/**
 * How each list is paged. The platform knows four names for a page, and two places where the first one is 0; whoever
 * forgets one of them shows the wrong rows.
 */
export const PAGES = {
  cloudHpcJobs: rule("page_num", "page_size", refuse("必须为正整数"), 20, 100),
  cloudJobs: rule("page_num", "page_size", refuse("必须是正整数"), 20, 100),
  cloudNotebooks: rule("page", "page_size", refuse("必须为正整数"), 20, 100),
  cloudServings: rule("page", "page_size", refuse("必须是正整数"), 20, 100),
  cloudSideLists: rule("page", "page_size", "passed", 20, 100),
  cloudWebAgents: rule("page", "page_size", "passed"),
  cloudWebAgentSides: rule("page", "page_size", "clamped", 20, 100),
  cloudImages: rule("page", "page_size", "passed", -1, undefined, 0),
  privateImages: rule("Page", "PageSize", "passed", 20, undefined, 0),
  privateHpcJobs: rule("PageNumber", "PageSize", "replaced", 20, 100),
  privateHpcInstances: rule("PageNumber", "PageSize", "replaced", 100, 100),
  privateHpcEvents: rule("PageNumber", "PageSize", "replaced", 200, 200),
  privateHpcLogs: rule("PageNum", "PageSize", "replaced", 400, 400),
  privateServings: rule("PageNumber", "PageSize", "passed"),
  privateServingSides: rule("Page", "PageSize", "passed"),
  privateServingLogs: rule("PageNum", "PageSize", "passed", 100),
  privateModels: rule("page", "page_size", "passed"),
  privateNotebooks: rule("PageNumber", "PageSize", "passed", 20, undefined, 0),
  privateNotebookEvents: rule("Page", "PageSize", "passed", 200, undefined, 0),
  privateTrainJobs: rule("PageNumber", "PageSize", "passed"),
} satisfies Record<string, PageRule>;

export function paged(list: keyof typeof PAGES, { page, pageSize }: PageOptions = {}): Wire {
  const { page: pageKey, size: sizeKey, first = 1, usual, most = Infinity, bad }: PageRule = PAGES[list];
  // Undefined and null take the default under every rule, before `bad` is asked. A refusing rule
  // throws here; "passed" hands even a text through unchanged.
  const judge = (option: string, value: unknown, fallback: number) => {
    if (value === undefined || value === null) return fallback;
    if (typeof bad === "function") bad(option, value);
    if (bad === "replaced" && !isPositiveInteger(value)) return fallback;
    return value;
  };
  // Judged before the page, so when a refusing rule meets two bad values, the error names
  // `pageSize`.
  const size = judge("pageSize", pageSize, usual);
  // The limit also holds for refusing rules: for `cloudJobs` a size of 500 is sent as 100 without
  // an error. Rules without `most` never cut.
  const cut = typeof size === "number" && size > most ? most : size;
  return {
    [pageKey]: judge("page", page, first),
    [sizeKey]: bad === "clamped" ? Math.max(1, Number(cut)) : cut,
  };
}

const MOST_LOG_LINES = 400;

/**
 * Only undefined gets the 20; null and 0 throw. A size of 1000 becomes 400.
 */
export function logPageSize(size: unknown = 20): number {
  return Math.min(positiveInteger(size, "pageSize"), MOST_LOG_LINES);
}

/**
 * Nothing is converted: the text "5" fails just as 2.5 and 0 do.
 */
export function isPositiveInteger(value: unknown): value is number {
  return typeof value === "number" && Number.isSafeInteger(value) && value > 0;
}

/**
 * Must stay a function declaration, which is hoisted: `PAGES` calls it while the module loads. The
 * returned check matters only for its throw.
 */
function refuse(words: string): BadPage {
  return (option, value) => {
    positiveInteger(value, option, words);
  };
}

export function positiveInteger(value: unknown, option: string, words = "必须是正整数"): number {
  if (!isPositiveInteger(value)) throw new Error(`${option} ${words}`);
  return value;
}

/** The same on the private edition, whose failures have codes. */
export function privatePositiveInteger(value: unknown, field: string, words = "必须是正整数"): number {
  if (isPositiveInteger(value)) return value;
  throw new VantrelError("CONFIGURATION_ERROR", `${field} ${words}`, { details: { field, value } });
}
