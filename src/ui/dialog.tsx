import { Dialog as Base } from "@base-ui/react/dialog";
import { X } from "lucide-react";
import type { ReactElement, ReactNode, RefObject } from "react";
import { IconTile } from "./card.tsx";
import { classNames } from "./class-names.ts";
import type { IconSource } from "./icon.tsx";
import { IconButton } from "./icon-button.tsx";
import { useKitTexts } from "./kit-texts.tsx";

export interface DialogProps {
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  title: ReactNode;
  description?: ReactNode;
  /** What belongs to the title but isn't part of the dialog's name, such as a badge */
  titleAfter?: ReactNode;
  /** A large icon above the title */
  icon?: IconSource;
  /** Instead of the icon, when it brings a tile of its own */
  tile?: ReactNode;
  /** 24, 30, 42 or 60 rem wide */
  size?: "sm" | "md" | "lg" | "xl";
  /** While something runs that must not be cut off: neither Escape nor a click nor the cross closes */
  locked?: boolean;
  /** Opens the dialog when pressed and gets the focus back */
  trigger?: ReactElement;
  /** What gets the focus at first; otherwise the first field or button */
  initialFocus?: RefObject<HTMLElement | null>;
  /** Who gets the focus afterwards: an element, whoever had it before (true), or whoever has taken it (false) */
  finalFocus?: () => HTMLElement | boolean;
  className?: string;
  /** `DialogBody` and `DialogFooter`, inside a form where there is one. Built afresh at each opening. */
  children?: ReactNode;
}

export function Dialog({
  open,
  onOpenChange,
  title,
  titleAfter,
  description,
  icon,
  tile,
  size = "md",
  locked = false,
  trigger,
  initialFocus,
  finalFocus,
  className,
  children,
}: DialogProps) {
  return (
    <Base.Root
      open={open}
      disablePointerDismissal={locked}
      onOpenChange={(next, details) => {
        if (!next && locked) return details.cancel();
        onOpenChange?.(next);
      }}
    >
      {trigger && <Base.Trigger render={trigger} />}
      <Base.Portal>
        <Base.Backdrop className={overlay} />
        <Base.Viewport className={dialogPlace}>
          <Base.Popup
            data-floating
            initialFocus={initialFocus}
            finalFocus={finalFocus}
            className={classNames(dialogPanel, SIZES[size], className)}
          >
            <DialogHeader
              title={title}
              titleAfter={titleAfter}
              description={description}
              icon={icon}
              tile={tile}
            />
            {children}
            <DialogCross disabled={locked} />
          </Base.Popup>
        </Base.Viewport>
      </Base.Portal>
    </Base.Root>
  );
}

/** Title and description of a dialog or sheet */
export function DialogHeader({
  title,
  titleAfter,
  description,
  icon,
  tile = icon && <IconTile icon={icon} size="lg" />,
  className,
}: Pick<DialogProps, "title" | "titleAfter" | "description" | "icon" | "tile" | "className">) {
  return (
    <header className={classNames("flex shrink-0 flex-col pt-[15px] pr-12 pl-5", className)}>
      {tile && <div className="mt-1 mb-3">{tile}</div>}
      <div className="flex items-center gap-2">
        <Base.Title className="font-semibold text-lg tracking-[-0.006em]">{title}</Base.Title>
        {titleAfter}
      </div>
      {description && (
        <Base.Description className="mt-0.5 text-muted-foreground">{description}</Base.Description>
      )}
    </header>
  );
}

/** The cross in the corner. It comes last in order, so that the first field and not the cross gets the focus. */
export function DialogCross({ disabled }: { disabled: boolean }) {
  const texts = useKitTexts();
  return (
    <Base.Close
      disabled={disabled}
      render={<IconButton icon={X} label={texts.close} tooltip={false} className="absolute top-3 right-3" />}
    />
  );
}

const SIZES = { sm: "max-w-[24rem]", md: "max-w-[30rem]", lg: "max-w-[42rem]", xl: "max-w-[60rem]" };

export const overlay =
  "fixed inset-0 z-50 bg-overlay transition-opacity duration-180 data-ending-style:opacity-0 data-starting-style:opacity-0";
export const dialogPlace = "fixed inset-0 z-50 grid grid-cols-1 place-items-center overflow-hidden p-6";
export const dialogPanel =
  "dialog-motion relative flex max-h-full w-full min-h-0 flex-col rounded-2xl bg-popover text-foreground shadow-lg outline-none";

/** The part between title and buttons; it scrolls when the window is too low. */
export function DialogBody({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <div className={classNames("flex min-h-0 flex-col gap-3.5 overflow-y-auto px-5 pt-3 pb-5", className)}>
      {children}
    </div>
  );
}

/** Buttons at the end: the way out first, the one filled button last. */
export function DialogFooter({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <footer
      className={classNames("flex shrink-0 items-center justify-end gap-2 border-t px-5 py-3", className)}
    >
      {children}
    </footer>
  );
}
