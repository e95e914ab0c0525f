import { useSyncExternalStore } from "react";

/** Where menus and tooltips are put. What fills the whole screen hides everything that stands outside of it. */
export function useFloatingPlace(): HTMLElement | undefined {
  return useSyncExternalStore(
    subscribe,
    () => (document.fullscreenElement as HTMLElement | null) ?? undefined,
  );
}

function subscribe(listener: () => void): () => void {
  document.addEventListener("fullscreenchange", listener);
  return () => document.removeEventListener("fullscreenchange", listener);
}
