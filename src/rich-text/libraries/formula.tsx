import { useEffect, useRef } from "react";
import { createLruCache } from "../code/lru-cache.ts";
import { useRemoteLibrary } from "./remote-library.ts";

const COPYING = "data-copying";
// What is drawn is a heap of single letters, so whoever copies text with a formula in it gets the source.
globalThis.document?.addEventListener("copy", () => {
  document.documentElement.setAttribute(COPYING, "");
  setTimeout(() => document.documentElement.removeAttribute(COPYING));
});

interface FormulaProps {
  math: string;
  remoteDistBaseUrl?: string;
}

export function FormulaBlock({ math, caption, remoteDistBaseUrl }: FormulaProps & { caption?: string }) {
  return (
    <div className="w-full overflow-x-auto overflow-y-hidden py-1 text-center">
      <Formula math={math} delimiter="$$" html={useTypesetFormula(math, true, remoteDistBaseUrl)} />
      {caption && <div className="text-center text-muted-foreground text-xs">({caption})</div>}
    </div>
  );
}

export function InlineFormula({ math, remoteDistBaseUrl }: FormulaProps) {
  return <Formula math={math} delimiter="$" html={useTypesetFormula(math, false, remoteDistBaseUrl)} />;
}

function Formula({
  math,
  delimiter,
  html,
}: {
  math: string;
  delimiter: string;
  html: string | null | undefined;
}) {
  // What can't be typeset is still part of what was said.
  if (html === null) return <code className="whitespace-pre-wrap font-mono text-[0.86em]">{math}</code>;
  if (!html) return null;
  return (
    <>
      <span className="hidden [[data-copying]_&]:inline">{`${delimiter}${math.trim()}${delimiter}`}</span>
      <span
        className="[[data-copying]_&]:hidden"
        // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes all that it takes from the source
        dangerouslySetInnerHTML={{ __html: html }}
      />
    </>
  );
}

const formulas = createLruCache<string>(256);

/** Undefined until the typesetter is there, null for a source that it has never understood. */
export function useTypesetFormula(
  math: string,
  displayMode: boolean,
  baseUrl?: string,
): string | null | undefined {
  const { isLoaded } = useRemoteLibrary("katex", { baseUrl });
  const lastGood = useRef<string>(undefined);
  const html = typeset(math, displayMode, isLoaded);
  useEffect(() => {
    if (html) lastGood.current = html;
  }, [html]);
  return html ?? lastGood.current ?? html;
}

interface Typesetter {
  renderToString(math: string, options: object): string;
}

function typeset(math: string, displayMode: boolean, isLoaded: boolean): string | null | undefined {
  const key = `${displayMode ? "block" : "inline"}:${math}`;
  const known = formulas.get(key);
  if (known || !isLoaded) return known;
  const { katex } = globalThis as unknown as { katex: Typesetter };
  try {
    // Trusted formulas could load pictures and carry links of any kind.
    const html = katex.renderToString(math, { displayMode, throwOnError: true, trust: false, strict: false });
    formulas.set(key, html);
    return html;
  } catch {
    return null;
  }
}
