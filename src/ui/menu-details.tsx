import { PreviewCard as Base } from "@base-ui/react/preview-card";
import { type KeyboardEvent, type ReactElement, type ReactNode, useRef, useState } from "react";
import { classNames } from "./class-names.ts";
import { useNarrowWindow } from "./narrow-window.ts";

const OPEN_DELAY_MS = 300;
const CLOSE_DELAY_MS = 150;

/**
 * A card beside a menu entry, with more about it and things to set there. It follows the pointer and the keyboard from
 * entry to entry; the left arrow key leads into it, the right one and Escape lead back.
 */
export function MenuDetails({
  details,
  className,
  children,
}: {
  details: ReactNode;
  className?: string;
  children: ReactElement;
}) {
  const entry = useRef<HTMLElement>(null);
  const card = useRef<HTMLDivElement>(null);
  const [open, setOpen] = useState(false);
  const entering = useRef(false);
  const isNarrow = useNarrowWindow();

  function focusFirst(): void {
    card.current?.querySelector<HTMLElement>("button, input, [tabindex='0']")?.focus();
  }

  function enter(event: KeyboardEvent) {
    if (event.key !== "ArrowLeft") return;
    event.preventDefault();
    event.stopPropagation();
    if (open) focusFirst();
    else {
      entering.current = true;
      setOpen(true);
    }
  }

  function leave(event: KeyboardEvent) {
    // Keys pressed in here are not the menu's.
    event.stopPropagation();
    if (event.key !== "ArrowRight" && event.key !== "Escape") return;
    event.preventDefault();
    entry.current?.focus();
  }

  return (
    <Base.Root
      open={open}
      onOpenChange={(next, { reason, event, cancel }) => {
        const focused = (event as FocusEvent).relatedTarget;
        // Focus that moves into the card, or nowhere, is no reason to close it; focus on another entry is.
        const toEntry = focused instanceof Element && focused.closest("[role^='menuitem']");
        if (!next && reason === "trigger-focus" && !toEntry) cancel();
        else setOpen(next);
      }}
      onOpenChangeComplete={() => {
        // Whoever is in the card by then, by pointer say, stays where he is.
        if (entering.current && !card.current?.contains(document.activeElement)) focusFirst();
        entering.current = false;
      }}
    >
      <Base.Trigger
        ref={entry as never}
        delay={OPEN_DELAY_MS}
        closeDelay={CLOSE_DELAY_MS}
        onKeyDown={enter}
        render={children}
      />
      <Base.Portal>
        <Base.Positioner
          // Where there is no room beside the menu, it must not cover its own entry.
          side={isNarrow ? "top" : "left"}
          align="start"
          sideOffset={12}
          collisionPadding={8}
          collisionAvoidance={{ side: "shift", align: "shift" }}
          className="z-50"
        >
          <Base.Popup
            ref={card}
            data-floating
            data-menu-details
            onKeyDown={leave}
            className={classNames(
              "pop-motion w-56 rounded-lg bg-popover p-3 text-foreground shadow-md outline-none",
              className,
            )}
          >
            {details}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
