import { useSyncExternalStore } from "react";

/** Below this there is no room for a sidebar beside the page, nor for a panel beside a conversation. */
const NARROW = "(width < 768px)";

export function useNarrowWindow(): boolean {
  return useMediaQuery(NARROW);
}

/** From here on a conversation has room for a panel beside it, with the sidebar open. */
const WIDE = "(width >= 1280px)";

export function useWideWindow(): boolean {
  return useMediaQuery(WIDE);
}

function useMediaQuery(condition: string): boolean {
  return useSyncExternalStore(
    (listener) => {
      const query = window.matchMedia(condition);
      query.addEventListener("change", listener);
      return () => query.removeEventListener("change", listener);
    },
    () => window.matchMedia(condition).matches,
  );
}
