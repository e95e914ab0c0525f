import { ContextMenu as BaseContext } from "@base-ui/react/context-menu";
import { Menu as Base } from "@base-ui/react/menu";
import { Check, ChevronRight } from "lucide-react";
import { createContext, type ReactElement, type ReactNode, useContext, useEffect, useRef } from "react";
import { classNames } from "./class-names.ts";
import { useFloatingPlace } from "./floating-place.ts";
import { Icon, type IconSource } from "./icon.tsx";
import { MenuDetails } from "./menu-details.tsx";
import { SwitchMark } from "./switch-mark.tsx";
import { ControlTooltip, type Side } from "./tooltip.tsx";

export interface MenuProps {
  /** The button that opens it; it gets the focus back */
  trigger: ReactElement;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  /** Also opens while the pointer rests on the trigger for this many milliseconds */
  hoverDelay?: number;
  side?: Side;
  align?: "start" | "center" | "end";
  disabled?: boolean;
  /** For the panel, for example a width */
  className?: string;
  /** `MenuItem`, `MenuCheckItem`, `Submenu`, `MenuLabel`, `MenuSeparator` */
  children: ReactNode;
}

export function Menu({
  trigger,
  open,
  onOpenChange,
  hoverDelay,
  side = "bottom",
  align = "start",
  disabled,
  className,
  children,
}: MenuProps) {
  return (
    <Base.Root
      open={open}
      onOpenChange={onOpenChange && ((next) => onOpenChange(next))}
      disabled={disabled}
      // A click beside it closes it and counts.
      modal={false}
    >
      <Base.Trigger render={trigger} openOnHover={hoverDelay !== undefined} delay={hoverDelay} />
      <MenuPanel side={side} align={align} className={className}>
        {children}
      </MenuPanel>
    </Base.Root>
  );
}

/** The same menu, opened by a right click on `children` */
export function ContextMenu({
  items,
  onOpenChange,
  className,
  children,
}: {
  items: ReactNode;
  onOpenChange?: (open: boolean) => void;
  className?: string;
  children: ReactElement;
}) {
  return (
    <BaseContext.Root onOpenChange={onOpenChange && ((next) => onOpenChange(next))}>
      <BaseContext.Trigger render={children} />
      <MenuPanel className={className}>{items}</MenuPanel>
    </BaseContext.Root>
  );
}

function MenuPanel({
  side,
  align,
  submenu = false,
  className,
  children,
}: {
  side?: Side;
  align?: "start" | "center" | "end";
  submenu?: boolean;
  className?: string;
  children: ReactNode;
}) {
  return (
    <Base.Portal container={useFloatingPlace()}>
      <Base.Positioner
        side={side}
        align={align}
        sideOffset={submenu ? 2 : 4}
        alignOffset={submenu ? -4 : 0}
        collisionPadding={8}
        className="z-50 outline-none"
      >
        <Base.Popup
          data-floating
          className={classNames(menuPanel, className)}
          render={({ children, ...panel }, { open }) => (
            <div {...panel}>
              <IsOpen value={open}>{children}</IsOpen>
            </div>
          )}
        >
          {children}
        </Base.Popup>
      </Base.Positioner>
    </Base.Portal>
  );
}

/** A menu that is opened again while it fades out keeps its entries. */
const IsOpen = createContext(false);

/** The panel that menus, selects and searched lists share */
export const menuPanel =
  "pop-motion max-h-(--available-height) min-w-40 max-w-[min(22rem,var(--available-width))] overflow-y-auto overscroll-contain rounded-lg bg-popover p-1 text-foreground shadow-md outline-none";

/** A row of such a panel */
export const menuRow =
  "flex min-h-7 w-full cursor-default select-none items-center gap-2 rounded-sm px-2 py-1 text-left outline-none data-highlighted:bg-accent";

interface RowProps {
  icon?: IconSource;
  /** A second, quieter line */
  description?: ReactNode;
  /** What stands at the end: a badge, a key hint, a short note */
  end?: ReactNode;
  tone?: "destructive";
  disabled?: boolean;
  /** Why the entry does nothing now: shown beside it, and a click leaves the menu open */
  disabledReason?: string | null | false;
  className?: string;
  children: ReactNode;
}

export interface MenuItemProps extends RowProps {
  onSelect?: () => void;
  /** Marks the current entry; the menu opens with the focus on it */
  checked?: boolean;
  /** Leaves the menu open after a click */
  keepOpen?: boolean;
  /** Keys that do the same anywhere on the page, for assistive technology: "Meta+K" */
  keyShortcut?: string;
  /** More about the entry, in a card that opens beside it and may hold controls */
  details?: ReactNode;
}

export function MenuItem({
  onSelect,
  checked,
  keepOpen = false,
  keyShortcut,
  details,
  ...row
}: MenuItemProps) {
  const entry = useRef<HTMLElement>(null);
  const isOpen = useContext(IsOpen);

  // The menu focuses its panel or first entry when it opens; the current entry takes over right after.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what is current on opening counts
  useEffect(() => {
    if (!checked || !isOpen) return;
    const frame = requestAnimationFrame(() => {
      entry.current?.scrollIntoView({ block: "center" });
      entry.current?.focus({ preventScroll: true });
    });
    return () => cancelAnimationFrame(frame);
  }, [isOpen]);

  const item = (
    <Base.Item
      ref={entry}
      onClick={onSelect}
      closeOnClick={!keepOpen}
      disabled={row.disabled || Boolean(row.disabledReason)}
      aria-current={checked || undefined}
      aria-keyshortcuts={keyShortcut}
      aria-description={row.disabledReason || undefined}
      className={rowLook(row)}
    >
      <RowContent
        {...row}
        end={checked ? <Icon of={Check} size={14} className="text-muted-foreground" /> : row.end}
      />
    </Base.Item>
  );
  if (details) return <MenuDetails details={details}>{item}</MenuDetails>;
  return (
    <ControlTooltip content={row.disabledReason} side="right" delay={0}>
      {item}
    </ControlTooltip>
  );
}

/** An entry that switches something and leaves the menu open */
export function MenuCheckItem({
  checked,
  onCheckedChange,
  look = "switch",
  ...row
}: Omit<RowProps, "end"> & {
  checked: boolean;
  onCheckedChange: (checked: boolean) => void;
  look?: "switch" | "check";
}) {
  return (
    <ControlTooltip content={row.disabledReason} side="right" delay={0}>
      <Base.CheckboxItem
        checked={checked}
        onCheckedChange={(next) => onCheckedChange(next)}
        closeOnClick={false}
        disabled={row.disabled || Boolean(row.disabledReason)}
        aria-description={row.disabledReason || undefined}
        className={rowLook(row)}
      >
        <RowContent
          {...row}
          end={
            look === "switch" ? (
              <SwitchMark checked={checked} />
            ) : (
              checked && <Icon of={Check} size={14} className="text-muted-foreground" />
            )
          }
        />
      </Base.CheckboxItem>
    </ControlTooltip>
  );
}

/** An entry that opens a menu of its own */
export function Submenu({
  label,
  panelClassName,
  children,
  ...row
}: Omit<RowProps, "end" | "children"> & { label: ReactNode; panelClassName?: string; children: ReactNode }) {
  return (
    <Base.SubmenuRoot>
      <Base.SubmenuTrigger
        disabled={row.disabled}
        className={classNames(rowLook({ ...row, children: label }), "data-popup-open:bg-accent")}
      >
        <RowContent {...row} end={<Icon of={ChevronRight} size={14} className="text-muted-foreground" />}>
          {label}
        </RowContent>
      </Base.SubmenuTrigger>
      <MenuPanel submenu className={panelClassName}>
        {children}
      </MenuPanel>
    </Base.SubmenuRoot>
  );
}

/** Heads the entries below it and stays in sight while they scroll */
export function MenuLabel({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <div
      className={classNames(
        "-top-1 sticky z-1 bg-popover px-2 pt-1.5 pb-1 font-medium text-muted-foreground text-xs",
        className,
      )}
    >
      {children}
    </div>
  );
}

export function MenuSeparator() {
  return <Base.Separator className="mx-2 my-1 h-px bg-border" />;
}

function rowLook({ description, tone, disabled, disabledReason, className }: RowProps): string {
  return classNames(
    menuRow,
    description && "items-start py-1.5",
    tone === "destructive" && "text-destructive",
    (disabled || disabledReason) && "opacity-45",
    className,
  );
}

function RowContent({ icon, description, end, tone, children }: RowProps) {
  return (
    <>
      {icon && (
        <Icon
          of={icon}
          className={classNames(tone ? "" : "text-muted-foreground", description ? "mt-0.5" : "")}
        />
      )}
      <span className="min-w-0 flex-1">
        <span className="block truncate">{children}</span>
        {description && (
          <span className="block text-pretty text-muted-foreground text-xs">{description}</span>
        )}
      </span>
      {end && <span className="flex min-h-5 shrink-0 items-center text-muted-foreground text-xs">{end}</span>}
    </>
  );
}
