/**
 * The search finds any part of a word, also in languages that don't part their words. So what is indexed is every run
 * of three letters; the runs at the end of a word are shorter. A text of one or two letters is looked up as the
 * beginning of such a run.
 */
const WORD = /[\p{L}\p{N}\p{M}]+/gu;
const TERM_LENGTH = 3;

export function searchTerms(text: string): string {
  const terms = new Set<string>();
  for (const word of words(text)) {
    for (let at = 0; at < word.length; at++) terms.add(word.slice(at, at + TERM_LENGTH).join(""));
  }
  return [...terms].join(" ");
}

export interface SearchPattern {
  /** Finds all entries that may hold the text; undefined when the text has no letter. */
  expression: string | undefined;
  /** Whether an entry that is found surely holds the text. */
  isExact: boolean;
}

export function searchPattern(text: string): SearchPattern {
  const terms = new Set<string>();
  const found = words(text);
  for (const word of found) {
    if (word.length < TERM_LENGTH) terms.add(`"${word.join("")}" *`);
    for (let at = 0; at + TERM_LENGTH <= word.length; at++) {
      terms.add(`"${word.slice(at, at + TERM_LENGTH).join("")}"`);
    }
  }
  return {
    expression: terms.size > 0 ? [...terms].join(" AND ") : undefined,
    isExact: terms.size === 1 && found[0]?.join("") === text.toLowerCase(),
  };
}

function words(text: string): string[][] {
  return (text.toLowerCase().match(WORD) ?? []).map((word) => [...word]);
}
