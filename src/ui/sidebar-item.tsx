import type { ComponentPropsWithRef, ReactNode } from "react";
import { CountBadge } from "./badge.tsx";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";
import { TruncatedText } from "./truncated-text.tsx";

export interface SidebarItemProps
  extends Omit<ComponentPropsWithRef<"button">, "className" | "style" | "children"> {
  icon?: IconSource;
  label: string;
  /** The page or conversation that is open */
  active?: boolean;
  /** The one entry that starts something new */
  raised?: boolean;
  muted?: boolean;
  /** Under a group: its text meets the texts of the rows with icons */
  indented?: boolean;
  /** How many wait */
  count?: number;
  /** A state at the end of the row; it gives way to the actions while the pointer is over the row */
  status?: ReactNode;
  /** Icon buttons of size `2xs`, shown on hover, on focus and while one of their menus is open */
  actions?: ReactNode;
  className?: string;
}

/** A row of the sidebar. Actions have their room from the start, so that names don't jump. */
export function SidebarItem({
  icon,
  label,
  active = false,
  raised = false,
  muted = false,
  indented = false,
  count = 0,
  status,
  actions,
  className,
  ...rest
}: SidebarItemProps) {
  return (
    <div
      className={classNames(
        "group/item hover-fade relative flex h-7 w-full min-w-0 items-center rounded-sm",
        raised ? "bg-card shadow-sm ring ring-border" : "hover:bg-tint/5",
        active && "bg-tint/8.5 hover:bg-tint/8.5",
        className,
      )}
    >
      <button
        {...rest}
        type="button"
        aria-current={active ? "page" : undefined}
        className={classNames(
          "flex h-full min-w-0 flex-1 items-center gap-2 rounded-sm px-2 text-left text-foreground/88 outline-offset-[-2px]",
          (active || raised) && "font-medium text-foreground",
          muted && "text-muted-foreground",
          indented && !icon && "pl-8",
        )}
      >
        {icon && <Icon of={icon} className={active || raised ? "" : "text-muted-foreground"} />}
        <TruncatedText tooltipSide="right" className="flex-1">
          {label}
        </TruncatedText>
      </button>
      {(status || actions || count > 0) && (
        <div className="grid shrink-0 items-center justify-items-end pr-2 *:col-start-1 *:row-start-1">
          <span
            className={classNames(
              "flex items-center gap-1.5",
              actions &&
                "group-focus-within/item:invisible group-hover/item:invisible group-has-[[aria-haspopup][aria-expanded=true]]/item:invisible",
            )}
          >
            {status}
            {count > 0 && <CountBadge count={count} />}
          </span>
          {actions && (
            <span className="-mr-1 flex items-center gap-0.5 opacity-0 group-focus-within/item:opacity-100 group-hover/item:opacity-100 group-has-[[aria-haspopup][aria-expanded=true]]/item:opacity-100">
              {actions}
            </span>
          )}
        </div>
      )}
    </div>
  );
}
