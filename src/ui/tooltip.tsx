import { Tooltip as Base } from "@base-ui/react/tooltip";
import type { ReactElement, ReactNode } from "react";

export type Side = "top" | "bottom" | "left" | "right";

interface Shown {
  content: ReactNode;
  side: Side;
}

// One popup serves every tooltip of the page: a list of a thousand buttons costs no more than its buttons.
const popup = Base.createHandle<Shown>();
const OPEN_DELAY_MS = 500;

/**
 * Shows `content` while its child is hovered or focused. It is for the eye only: the child needs a name of its own.
 * Without content nothing shows.
 */
export function Tooltip({
  content,
  side = "top",
  delay = OPEN_DELAY_MS,
  children,
}: {
  content: ReactNode;
  side?: Side;
  /** Milliseconds */
  delay?: number;
  children: ReactElement;
}) {
  return (
    <Base.Trigger
      handle={popup}
      payload={{ content, side }}
      disabled={content === undefined || content === null || content === false || content === ""}
      delay={delay}
      render={children}
    />
  );
}

/** Where the tooltips appear; `Kit` places it. */
export function TooltipHost() {
  return (
    <Base.Root handle={popup}>
      {({ payload }) => (
        <Base.Portal>
          <Base.Positioner side={payload?.side} sideOffset={6} collisionPadding={8} className="z-60">
            <Base.Popup className="pop-motion max-h-80 max-w-80 overflow-y-auto rounded-sm bg-tooltip px-2 py-1 text-tooltip-foreground text-xs shadow-[0_4px_12px_-2px_oklch(0_0_0/24%)] wrap-anywhere">
              {payload?.content}
            </Base.Popup>
          </Base.Positioner>
        </Base.Portal>
      )}
    </Base.Root>
  );
}
