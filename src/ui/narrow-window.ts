import { useSyncExternalStore } from "react";

/** Below this there is no room for a sidebar beside the page, nor for a panel beside a conversation. */
const NARROW = "(width < 768px)";

export function useNarrowWindow(): boolean {
  return useSyncExternalStore(
    (listener) => {
      const query = window.matchMedia(NARROW);
      query.addEventListener("change", listener);
      return () => query.removeEventListener("change", listener);
    },
    () => window.matchMedia(NARROW).matches,
  );
}
