import { type ComponentPropsWithRef, useEffect, useState } from "react";
import { classNames } from "./class-names.ts";
import { OPEN_DELAY_MS, type Side, TooltipPopup } from "./tooltip.tsx";

const LINES = { 1: "truncate", 2: "line-clamp-2", 3: "line-clamp-3" };

/** Text that ends in an ellipsis where there is no room, and shows itself whole in a tooltip only when it was cut. */
export function TruncatedText({
  lines = 1,
  tooltipSide = "top",
  className,
  ...rest
}: ComponentPropsWithRef<"span"> & { lines?: 1 | 2 | 3; tooltipSide?: Side }) {
  return (
    <span {...rest} data-truncated={tooltipSide} className={classNames("min-w-0", LINES[lines], className)} />
  );
}

/**
 * Shows the cut text on which the pointer rests. One for all of them, since a list may hold thousands; `Kit` places it.
 */
export function TruncatedTextTooltip() {
  const [shown, setShown] = useState<{ open: boolean; text?: HTMLElement }>({ open: false });

  useEffect(() => {
    let under: Element | null | undefined;
    let timer: ReturnType<typeof setTimeout>;
    const hide = () => {
      clearTimeout(timer);
      setShown((before) => (before.open ? { ...before, open: false } : before));
    };
    const follow = ({ target }: Event) => {
      const text = target instanceof Element ? target.closest<HTMLElement>("[data-truncated]") : null;
      if (text === under) return;
      under = text;
      hide();
      if (text && isCut(text)) timer = setTimeout(() => setShown({ open: true, text }), OPEN_DELAY_MS);
    };
    const listeners = Object.entries({ pointerover: follow, pointerdown: hide, keydown: hide, scroll: hide });
    for (const [event, listener] of listeners) document.addEventListener(event, listener, true);
    return () => {
      hide();
      for (const [event, listener] of listeners) document.removeEventListener(event, listener, true);
    };
  }, []);

  return (
    <TooltipPopup open={shown.open} anchor={shown.text} side={shown.text?.dataset.truncated as Side}>
      {shown.text?.textContent}
    </TooltipPopup>
  );
}

function isCut({ scrollWidth, clientWidth, scrollHeight, clientHeight }: Element): boolean {
  return scrollWidth > clientWidth || scrollHeight > clientHeight;
}
