/*
 * Merges the bundles of all `texts.ts` modules into an English and a Chinese table as the module
 * loads. Bundles may share a namespace, but not a text.
 */
import type { LocaleBundle, Texts } from "#ui/locale-bundle.ts";

/** A `texts.ts` adds its texts by lying there, in whichever room. */
const found = import.meta.glob<Record<string, LocaleBundle>>("../../**/texts.ts", { eager: true });

/** All texts by namespace. */
export const tables = gatherTexts(Object.values(found).flatMap((file) => Object.values(file)));

export function gatherTexts(bundles: LocaleBundle[]): { en: Texts; cn: Texts } {
  const all = { en: {}, cn: {} };
  for (const { ns, en, cn } of bundles) {
    add(all.en, { [ns]: en }, "");
    add(all.cn, { [ns]: cn }, "");
  }
  return all;
}

/**
 * `path` serves the error message: a second `noModel` under `setup` in `web` is reported as
 * `web:setup.noModel`.
 */
function add(table: Texts, more: Texts, path: string): void {
  for (const [key, text] of Object.entries(more)) {
    const known = table[key];
    // Copied, because later bundles are merged into this object and would otherwise change the
    // first bundle.
    if (known === undefined) table[key] = structuredClone(text);
    else if (typeof known === "string" || typeof text === "string")
      throw new Error(`The text ${path}${key} is told twice`);
    else add(known, text, `${path}${key}${path ? "." : ":"}`);
  }
}
