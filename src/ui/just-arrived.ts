import { useEffect, useState } from "react";

/** Longer than the second click of a hand that meant what was there before. */
const ARRIVAL_MS = 500;

/**
 * Whether what stands here has only just taken its place: a click or key press was then meant for what was there before it.
 * Give the answer to `inert`. What is there from the start counts as having arrived only if it differs from `before`.
 */
export function useJustArrived(shown: unknown, before: unknown = shown): boolean {
  const [arrival, setArrival] = useState({ shown: before, isOver: true });
  if (arrival.shown !== shown) setArrival({ shown, isOver: false });
  useEffect(() => {
    if (arrival.isOver) return;
    const timer = setTimeout(() => setArrival({ ...arrival, isOver: true }), ARRIVAL_MS);
    return () => clearTimeout(timer);
  }, [arrival]);
  return !arrival.isOver;
}
