/**
 * Holds a measurement beside its limit, and reduces repeated measurements to one value: medianOf
 * runs its rounds one after another, and median picks the middle through percentile.
 */
export interface Figure {
  what: string;
  measured: number;
  limit: number;
  unit: string;
}

export function median(values: number[]): number {
  return percentile(values, 50);
}

/** The value that so many in a hundred don't exceed. */
export function percentile(values: number[], percent: number): number {
  const sorted = values.toSorted((a, b) => a - b);
  // Five values at 50 percent give index 2, the middle; four give index 2 too, the upper of the
  // middle two. The cap keeps 100 percent inside the array, and an empty list gives NaN.
  return sorted[Math.min(Math.floor((sorted.length * percent) / 100), sorted.length - 1)] ?? Number.NaN;
}

export async function medianOf(rounds: number, measure: () => Promise<number>): Promise<number> {
  const values: number[] = [];
  for (let round = 0; round < rounds; round++) values.push(await measure());
  return median(values);
}
