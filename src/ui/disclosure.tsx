import { Collapsible } from "@base-ui/react/collapsible";
import { ChevronRight } from "lucide-react";
import type { ComponentPropsWithRef, ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";

/** Something that folds. It holds one `DisclosureTrigger` and one `DisclosurePanel`, wherever they stand inside. */
export function Disclosure({
  open,
  defaultOpen,
  onOpenChange,
  disabled,
  className,
  children,
}: {
  open?: boolean;
  defaultOpen?: boolean;
  onOpenChange?: (open: boolean) => void;
  disabled?: boolean;
  className?: string;
  children: ReactNode;
}) {
  return (
    <Collapsible.Root
      open={open}
      defaultOpen={defaultOpen}
      onOpenChange={onOpenChange && ((next) => onOpenChange(next))}
      disabled={disabled}
      className={classNames("group/disclosure", className)}
    >
      {children}
    </Collapsible.Root>
  );
}

/** The button that folds and unfolds. It comes bare: the screen gives it its look. */
export function DisclosureTrigger({
  chevron = false,
  className,
  children,
  ...rest
}: Omit<ComponentPropsWithRef<"button">, "style" | "className"> & {
  /** Adds the small arrow that turns when open */
  chevron?: boolean;
  className?: string;
}) {
  return (
    <Collapsible.Trigger
      {...rest}
      className={classNames(
        "group/trigger text-left",
        chevron && "inline-flex items-center gap-1",
        className,
      )}
    >
      {children}
      {chevron && <DisclosureChevron />}
    </Collapsible.Trigger>
  );
}

/** The arrow alone, for triggers that place it themselves */
export function DisclosureChevron({ className }: { className?: string }) {
  return (
    <Icon
      of={ChevronRight}
      size={12}
      className={classNames(
        "transition-[rotate] duration-200 ease-out group-data-panel-open/trigger:rotate-90",
        className,
      )}
    />
  );
}

export function DisclosurePanel({
  keepMounted = false,
  className,
  children,
}: {
  /** Keeps what is inside alive while folded, for example a player or a half-written text */
  keepMounted?: boolean;
  /** For the content, not for the box whose height is animated */
  className?: string;
  children: ReactNode;
}) {
  return (
    <Collapsible.Panel
      keepMounted={keepMounted}
      className="h-(--collapsible-panel-height) overflow-clip transition-[height] duration-200 ease-out data-ending-style:h-0 data-starting-style:h-0 [&[hidden]:not([hidden='until-found'])]:hidden"
    >
      <div className={className}>{children}</div>
    </Collapsible.Panel>
  );
}

/** Only the moving height, for what folds by rules of its own. The content stays alive while folded. */
export function Fold({
  collapsed,
  className,
  children,
}: {
  collapsed: boolean;
  className?: string;
  children: ReactNode;
}) {
  return (
    <div
      data-state={collapsed ? "collapsed" : "expanded"}
      aria-hidden={collapsed || undefined}
      inert={collapsed}
      className={classNames(
        "grid transition-[grid-template-rows] duration-200 ease-out",
        collapsed ? "grid-rows-[0fr]" : "grid-rows-[1fr]",
        className,
      )}
    >
      <div className="min-h-0 min-w-0 overflow-clip">{children}</div>
    </div>
  );
}
