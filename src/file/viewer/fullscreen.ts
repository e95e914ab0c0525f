import { type RefObject, useEffect, useState } from "react";
import { pageKeyIsFree } from "#ui/page-keys.ts";

/**
 * Whether the panel covers the window. What lies under it then gets neither keys nor the focus: a question of the agent
 * that nobody sees must not be answered by the next Enter.
 */
export function useFullscreen(panel: RefObject<HTMLElement | null>, isVisible: boolean) {
  const [isFullscreen, setFullscreen] = useState(false);
  if (isFullscreen && !isVisible) setFullscreen(false);
  useEffect(() => {
    if (!isFullscreen || !panel.current) return;
    const covered = around(panel.current).filter((element) => !element.inert);
    for (const element of covered) element.inert = true;
    function leave(event: KeyboardEvent) {
      if (event.key !== "Escape" || !pageKeyIsFree(event)) return;
      event.preventDefault();
      setFullscreen(false);
    }
    // Before a tooltip, which takes Escape for itself.
    document.addEventListener("keydown", leave, { capture: true });
    return () => {
      document.removeEventListener("keydown", leave, { capture: true });
      for (const element of covered) element.inert = false;
    };
  }, [isFullscreen, panel]);
  return { isFullscreen, toggle: () => setFullscreen(!isFullscreen) };
}

/** The rest of the app. What floats over it stands outside, next to its root. */
function around(element: HTMLElement): HTMLElement[] {
  const parent = element.parentElement;
  if (!parent || parent === document.body) return [];
  const siblings = [...parent.children].filter((child) => child !== element) as HTMLElement[];
  return [...siblings, ...around(parent)];
}
