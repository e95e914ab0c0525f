import { Tooltip as Base } from "@base-ui/react/tooltip";
import type { ReactElement, ReactNode } from "react";
import { useFloatingPlace } from "./floating-place.ts";

export type Side = "top" | "bottom" | "left" | "right";

export interface TooltipProps {
  /** Without content nothing shows */
  content: ReactNode;
  side?: Side;
  /** Milliseconds */
  delay?: number;
  children: ReactElement;
}

interface Shown {
  content: ReactNode;
  side: Side;
}

// One popup serves the tooltips of the whole page: a list of a thousand buttons costs no more than its buttons. A
// second one is for what controls say by themselves, since an element can belong to a popup only once.
const byScreens = Base.createHandle<Shown>();
const byControls = Base.createHandle<Shown>();
export const OPEN_DELAY_MS = 500;

/**
 * Shows `content` while its child is hovered or focused. It is for the eye only: the child needs a name of its own.
 * Buttons have a `tooltip` of their own and need no wrapping.
 */
export function Tooltip(props: TooltipProps) {
  return <Trigger handle={byScreens} {...props} />;
}

/** For the controls of this kit, which screens may wrap in a `Tooltip` as well */
export function ControlTooltip(props: TooltipProps) {
  return <Trigger handle={byControls} {...props} />;
}

function Trigger({
  handle,
  content,
  side = "top",
  delay = OPEN_DELAY_MS,
  children,
}: TooltipProps & { handle: typeof byScreens }) {
  const nothing = content === undefined || content === null || content === false || content === "";
  return (
    <Base.Trigger
      handle={handle}
      payload={{ content, side }}
      disabled={nothing}
      delay={delay}
      render={children}
    />
  );
}

/** Where the tooltips appear; `Kit` places it. */
export function TooltipHost() {
  return [byScreens, byControls].map((handle, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: always the same two
    <Base.Root key={index} handle={handle}>
      {({ payload }) => <Popup side={payload?.side}>{payload?.content}</Popup>}
    </Base.Root>
  ));
}

/** A tooltip that others open and close */
export function TooltipPopup({ open, ...popup }: PopupProps & { open: boolean }) {
  return (
    <Base.Root open={open}>
      <Popup {...popup} />
    </Base.Root>
  );
}

interface PopupProps {
  /** Otherwise its trigger */
  anchor?: Element;
  side?: Side;
  children: ReactNode;
}

function Popup({ anchor, side, children }: PopupProps) {
  return (
    <Base.Portal container={useFloatingPlace()}>
      <Base.Positioner anchor={anchor} side={side} sideOffset={6} collisionPadding={8} className="z-60">
        <Base.Popup className="pop-motion max-h-80 max-w-80 overflow-y-auto rounded-sm [&::-webkit-scrollbar-thumb]:bg-tooltip-foreground/30 bg-tooltip px-2 py-1 text-tooltip-foreground text-xs shadow-[0_4px_12px_-2px_oklch(0_0_0/24%)] wrap-anywhere">
          {children}
        </Base.Popup>
      </Base.Positioner>
    </Base.Portal>
  );
}
