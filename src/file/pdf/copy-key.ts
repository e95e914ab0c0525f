/*
 * Listens on the whole document for Ctrl+C or Cmd+C and copies the text marked in one PDF while
 * its pages are visible.
 */
import { useSelectionCapability } from "@embedpdf/plugin-selection/react";
import { type RefObject, useEffect } from "react";
import { pageKeyIsFree } from "#ui/page-keys.ts";

/** The marked text is drawn, so the browser knows of none that it could copy. */
export function useCopyKey(documentId: string, pages: RefObject<HTMLElement | null>): void {
  const { provides: selection } = useSelectionCapability();
  useEffect(() => {
    if (!selection) return;
    const marked = selection.forDocument(documentId);
    function copy(event: KeyboardEvent) {
      if (event.key.toLowerCase() !== "c" || !(event.ctrlKey || event.metaKey) || !pageKeyIsFree(event))
        return;
      const isOnScreen = pages.current?.checkVisibility({ visibilityProperty: true });
      // Text selected in the ordinary way comes first: `isCollapsed` is then false, and the
      // browser's own copying is left to do its work.
      if (isOnScreen && getSelection()?.isCollapsed !== false && marked.getState().selection)
        marked.copyToClipboard();
    }
    document.addEventListener("keydown", copy);
    return () => document.removeEventListener("keydown", copy);
  }, [documentId, pages, selection]);
}
