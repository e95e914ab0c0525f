/*
 * Writes a text to the clipboard and, once that has worked, raises a flag that falls again after
 * `shownMs`; a failed write leaves the flag alone and reaches only `onFailure`.
 */
import { useEffect, useRef, useState } from "react";

/** Puts text on the clipboard and tells for a moment that it is there. */
export function useCopy(
  text: string,
  { shownMs, onSuccess, onFailure }: { shownMs: number; onSuccess?: () => void; onFailure?: () => void },
): { copied: boolean; copy: () => Promise<void> } {
  const [copied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  async function copy() {
    try {
      await navigator.clipboard.writeText(text);
    } catch {
      onFailure?.();
      return;
    }
    onSuccess?.();
    setCopied(true);
    // A second copy restarts the wait; the first one's timer would end it early.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setCopied(false), shownMs);
  }
  return { copied, copy };
}
