import { Dialog as Base } from "@base-ui/react/dialog";
import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { DialogCross, DialogHeader, overlay } from "./dialog.tsx";

export interface SheetProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** From the right for details, from below on narrow windows, from the left for navigation */
  side?: "right" | "bottom" | "left";
  title: ReactNode;
  titleAfter?: ReactNode;
  description?: ReactNode;
  /** Stands above the title */
  tile?: ReactNode;
  /** For assistive technology only, where the content shows a heading of its own */
  hideTitle?: boolean;
  hideClose?: boolean;
  /** While something runs that must not be cut off */
  locked?: boolean;
  /** What is inside lives on while the sheet is closed */
  keepMounted?: boolean;
  className?: string;
  /** `DialogBody` and `DialogFooter`, or anything that fills the height */
  children: ReactNode;
}

/** A panel that slides in over the page from one of its edges */
export function Sheet({
  open,
  onOpenChange,
  side = "right",
  title,
  titleAfter,
  description,
  tile,
  hideTitle = false,
  hideClose = false,
  locked = false,
  keepMounted = false,
  className,
  children,
}: SheetProps) {
  return (
    <Base.Root
      open={open}
      disablePointerDismissal={locked}
      onOpenChange={(next, details) => (!next && locked ? details.cancel() : onOpenChange(next))}
    >
      <Base.Portal keepMounted={keepMounted}>
        <Base.Backdrop className={classNames(overlay, "duration-240")} />
        <Base.Popup
          data-floating
          className={classNames(
            "fixed z-50 flex min-h-0 flex-col bg-popover text-foreground shadow-lg outline-none transition-[translate] duration-240 ease-settle",
            SIDES[side],
            className,
          )}
        >
          <DialogHeader
            title={title}
            titleAfter={titleAfter}
            description={description}
            tile={tile}
            className={hideTitle ? "sr-only" : "pb-1"}
          />
          {children}
          {!hideClose && <DialogCross disabled={locked} />}
        </Base.Popup>
      </Base.Portal>
    </Base.Root>
  );
}

const SIDES = {
  right:
    "inset-y-2 right-2 w-[30rem] max-w-[calc(100vw-1rem)] rounded-2xl data-ending-style:translate-x-[calc(100%+1rem)] data-starting-style:translate-x-[calc(100%+1rem)]",
  left: "inset-y-2 left-2 w-72 max-w-[calc(100vw-1rem)] rounded-2xl data-ending-style:-translate-x-[calc(100%+1rem)] data-starting-style:-translate-x-[calc(100%+1rem)]",
  bottom:
    "inset-x-0 bottom-0 h-[92dvh] rounded-t-2xl data-ending-style:translate-y-full data-starting-style:translate-y-full",
};
