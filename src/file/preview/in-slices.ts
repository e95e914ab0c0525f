import { useEffect, useMemo, useState } from "react";

/** Between two slices the page draws and answers. */
const SLICE_MS = 8;

/** Work that may take long, done piece by piece: it yields wherever it can be interrupted. */
export type SlicedWork<Result> = Generator<void, Result>;

/**
 * The result of `start`, which must stay the same function for the same work. What fits into one slice is there at once;
 * otherwise it's undefined until then, or still the last one's.
 */
export function useSlicedWork<Result>(start: () => SlicedWork<Result>): Result | undefined {
  const work = useMemo(() => {
    const steps = start();
    return { steps, slice: doSlice(steps) };
  }, [start]);
  const [last, setLast] = useState<Result>();
  useEffect(() => {
    // It may have been interrupted, and may long be done when the page is looked at again.
    if (work.slice.done) return;
    let timer = setTimeout(function goOn() {
      work.slice = doSlice(work.steps);
      const { done, value } = work.slice;
      if (done) setLast(() => value);
      else timer = setTimeout(goOn);
    });
    return () => clearTimeout(timer);
  }, [work]);
  return work.slice.done ? work.slice.value : last;
}

function doSlice<Result>(work: SlicedWork<Result>): IteratorResult<void, Result> {
  const end = performance.now() + SLICE_MS;
  let step = work.next();
  while (!step.done && performance.now() < end) step = work.next();
  return step;
}
