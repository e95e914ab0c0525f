import { diffArrays } from "diff";

export interface LineChange {
  sign: "add" | "del" | "context";
  lines: string[];
}

/** An exact comparison takes the square of this; beyond it the page would stand still. */
const MOST_EXACT_CHANGES = 100;
/** What even the smallest one takes, measured in the same way. */
const COST_OF_ANY = 50;

/**
 * Exact for texts that differ in some dozen lines. Others are first cut at the lines that both hold just once, in the
 * order in which they kept them, and then compared piece by piece.
 */
export function compareLines(before: string[], after: string[]): LineChange[] {
  const changes: LineChange[] = [];
  const add = (sign: LineChange["sign"], lines: string[]) => {
    if (lines.length === 0) return;
    const last = changes.at(-1);
    if (last?.sign !== sign) changes.push({ sign, lines });
    else for (const line of lines) last.lines.push(line);
  };
  // The pieces together may cost a few exact comparisons, not thousands.
  let effort = 4 * MOST_EXACT_CHANGES ** 2;

  /** Answers whether the two could be compared exactly. */
  function compare(old: string[], now: string[]): boolean {
    if (effort <= 0 || (old.length === 1 && now.length === 1)) return false;
    const most = Math.min(MOST_EXACT_CHANGES, Math.floor(Math.sqrt(effort)));
    const found = diffArrays(old, now, { maxEditLength: most });
    effort -= COST_OF_ANY + Math.min(most, old.length + now.length) ** 2;
    for (const { value, added, removed } of found ?? []) {
      add(added ? "add" : removed ? "del" : "context", value);
    }
    return found !== undefined;
  }

  function addPiece(old: string[], now: string[], compareRest: (old: string[], now: string[]) => void): void {
    const shorter = Math.min(old.length, now.length);
    let start = 0;
    while (start < shorter && old[start] === now[start]) start++;
    let end = 0;
    while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end++;
    add("context", old.slice(0, start));
    const [oldRest, newRest] = [old.slice(start, old.length - end), now.slice(start, now.length - end)];
    if (oldRest.length === 0 || newRest.length === 0 || !compare(oldRest, newRest)) {
      compareRest(oldRest, newRest);
    }
    add("context", old.slice(old.length - end));
  }

  function replace(old: string[], now: string[]): void {
    add("del", old);
    add("add", now);
  }

  addPiece(before, after, (old, now) => {
    let [oldStart, newStart] = [0, 0];
    for (const [oldLine, newLine] of keptLines(old, now)) {
      addPiece(old.slice(oldStart, oldLine), now.slice(newStart, newLine), replace);
      add("context", old.slice(oldLine, oldLine + 1));
      [oldStart, newStart] = [oldLine + 1, newLine + 1];
    }
    addPiece(old.slice(oldStart), now.slice(newStart), replace);
  });
  return changes;
}

type LinePair = readonly [oldLine: number, newLine: number];

/** The longest row of lines that stand once in either text and in the same order in both. */
function keptLines(before: string[], after: string[]): LinePair[] {
  const newPlaces = placesOfSingles(after);
  const pairs: LinePair[] = [];
  for (const [line, oldPlace] of placesOfSingles(before)) {
    const newPlace = newPlaces.get(line);
    if (newPlace !== undefined) pairs.push([oldPlace, newPlace]);
  }
  // Each pile's top is the lowest new place at which a row of that length can end.
  const piles: { pair: LinePair; previous?: (typeof piles)[number] }[] = [];
  for (const pair of pairs) {
    let [low, high] = [0, piles.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((piles[middle]?.pair[1] ?? 0) < pair[1]) low = middle + 1;
      else high = middle;
    }
    piles[low] = { pair, previous: piles[low - 1] };
  }
  const kept: LinePair[] = [];
  for (let end = piles.at(-1); end; end = end.previous) kept.push(end.pair);
  return kept.reverse();
}

/** In the order of the text. */
function placesOfSingles(lines: string[]): Map<string, number> {
  const places = new Map<string, number>();
  const repeated = new Set<string>();
  for (const [place, line] of lines.entries()) {
    if (places.has(line)) repeated.add(line);
    else places.set(line, place);
  }
  for (const line of repeated) places.delete(line);
  return places;
}
