/** How the elements of a text look. Margins stand above, so that a text's first element begins at its edge. */
const SHARED = {
  strong: "font-semibold",
  em: "italic",
  s: "line-through",
  code: "rounded-[4px] bg-tint/6 px-[5px] py-0.5 font-mono text-[0.86em] [overflow-wrap:anywhere]",
  ul: "list-disc ps-5 marker:text-muted-foreground",
  ol: "list-decimal ps-6 marker:text-muted-foreground marker:tabular-nums",
  li: "ps-0.5 [&>*+*]:mt-2 [&>ol]:mt-1 [&>ul]:mt-1 [&:has(>:is(p,div))+li]:mt-2",
  blockquote: "border-s-2 ps-4 text-muted-foreground [&>*+*]:mt-3",
  ins: "underline decoration-success/60 underline-offset-3",
  mark: "rounded-[3px] bg-warning/25 px-0.5 text-inherit",
  abbr: "cursor-help underline decoration-dotted underline-offset-3",
  dt: "font-medium not-first:mt-2",
  dd: "ps-5 text-muted-foreground [&>*+*]:mt-2",
  hr: "my-6 border-t",
  // Plots are often drawn in black on nothing.
  img: "inline-block max-h-96 max-w-full rounded-lg bg-paper",
  th: "border-b px-3 py-1.5 text-start font-medium whitespace-nowrap first:ps-0 last:pe-0",
  td: "border-b border-border/60 px-3 py-1.5 align-top first:ps-0 last:pe-0",
};

/**
 * Keyed by tag name. Headings from h3 down name no size and so inherit the root's; their margins
 * here are their only ones, because ROOT_CLASSES leaves headings out of its spacing rule.
 */
export const ELEMENT_CLASSES: Record<string, string> = {
  ...SHARED,
  h1: "mt-7 text-2xl font-semibold tracking-[-0.014em]",
  h2: "mt-7 text-xl font-semibold tracking-[-0.01em]",
  h3: "mt-6 font-semibold",
  h4: "mt-5 font-semibold",
  h5: "mt-5 font-semibold",
  h6: "mt-5 font-semibold text-muted-foreground",
};

/**
 * Must hold the same headings as the default set, since createMarkdownRenderer takes one set or
 * the other and never mixes them.
 */
export const COMPACT_ELEMENT_CLASSES: Record<string, string> = {
  ...SHARED,
  h1: "mt-4 text-base font-semibold",
  h2: "mt-4 text-base font-semibold",
  h3: "mt-3 font-semibold",
  h4: "mt-3 font-semibold",
  h5: "mt-3 font-semibold",
  h6: "mt-3 font-semibold",
};

/**
 * These rules reach only direct children, so blocks have to be drawn without a wrapper around
 * them. Headings and hr are excluded to keep their own margins, and the first child loses its
 * margin whatever it is.
 */
export const ROOT_CLASSES = {
  default:
    "min-w-0 text-lg leading-[25px] break-words [&>*+*:not(h1,h2,h3,h4,h5,h6,hr)]:mt-3 [&>:first-child]:mt-0",
  compact: "min-w-0 text-sm break-words [&>*+*:not(h1,h2,h3,h4,h5,h6,hr)]:mt-2 [&>:first-child]:mt-0",
};
