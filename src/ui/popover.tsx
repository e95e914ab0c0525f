import { Popover as Base } from "@base-ui/react/popover";
import type { ReactElement, ReactNode, RefObject } from "react";
import { classNames } from "./class-names.ts";
import type { Side } from "./tooltip.tsx";

export interface PopoverProps {
  trigger: ReactElement;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  /** Also opens while the pointer rests on the trigger for this many milliseconds */
  hoverDelay?: number;
  side?: Side;
  align?: "start" | "center" | "end";
  /** What gets the focus at first; otherwise the first field or button inside */
  initialFocus?: RefObject<HTMLElement | null>;
  /** Names the panel where no heading inside does */
  "aria-label"?: string;
  className?: string;
  children: ReactNode;
}

/** A small panel beside its trigger for things to read, search or set */
export function Popover({
  trigger,
  open,
  onOpenChange,
  hoverDelay,
  side = "bottom",
  align = "start",
  initialFocus,
  "aria-label": ariaLabel,
  className,
  children,
}: PopoverProps) {
  return (
    <Base.Root open={open} onOpenChange={onOpenChange && ((next) => onOpenChange(next))}>
      <Base.Trigger
        render={trigger}
        openOnHover={hoverDelay !== undefined}
        delay={hoverDelay}
        closeDelay={hoverDelay === undefined ? undefined : 120}
      />
      <Base.Portal>
        <Base.Positioner side={side} align={align} sideOffset={6} collisionPadding={8} className="z-50">
          <Base.Popup
            data-floating
            aria-label={ariaLabel}
            initialFocus={initialFocus}
            className={classNames(
              "pop-motion max-h-(--available-height) max-w-(--available-width) overflow-y-auto rounded-lg bg-popover p-3 text-foreground shadow-md outline-none",
              className,
            )}
          >
            {children}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
