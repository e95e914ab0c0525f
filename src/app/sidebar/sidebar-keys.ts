import { useEffect, useEffectEvent } from "react";
import { pageKeyIsFree } from "#ui/page-keys.ts";

/** The keys that work wherever the cursor stands: Ctrl or Cmd with K finds a conversation, with O begins one. */
export function useSidebarKeys({
  enabled,
  searchIsOpen,
  onToggleSearch,
  onNewConversation,
}: {
  enabled: boolean;
  searchIsOpen: boolean;
  onToggleSearch(): void;
  onNewConversation(): void;
}): void {
  const handle = useEffectEvent((event: KeyboardEvent) => {
    if (!event.metaKey && !event.ctrlKey) return;
    const action = { k: onToggleSearch, o: onNewConversation }[event.key];
    if (!action) return;
    const isFree = pageKeyIsFree(event) || (searchIsOpen && !event.repeat);
    // The browser has uses of its own for these keys, which no page of this program wants.
    event.preventDefault();
    if (isFree) action();
  });
  useEffect(() => {
    if (!enabled) return;
    const listener = (event: KeyboardEvent) => handle(event);
    document.addEventListener("keydown", listener);
    return () => document.removeEventListener("keydown", listener);
  }, [enabled]);
}
