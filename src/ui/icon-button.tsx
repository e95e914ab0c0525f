/*
 * Renders a square button that shows only an icon and takes both its accessible name and its
 * default tooltip from one label. The size picks the box and the icon from a table. A busy button
 * swaps the icon for a spinner, and a reason for being disabled replaces the tooltip. Other button
 * props pass through first, so the ones set here win.
 */
import { Button as Base } from "@base-ui/react/button";
import type { ComponentPropsWithRef } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSize, type IconSource } from "./icon.tsx";
import { Spinner } from "./spinner.tsx";
import { ControlTooltip, type Side } from "./tooltip.tsx";

/** 32 px in forms, 28 in bars, 24 in rows, 20 inside fields and chips */
export type IconButtonSize = "md" | "sm" | "xs" | "2xs";

export interface IconButtonProps
  extends Omit<ComponentPropsWithRef<"button">, "className" | "style" | "children"> {
  icon: IconSource;
  /** Accessible name, and the tooltip's text unless `tooltip` says otherwise */
  label: string;
  /** `false` where the tooltip would only repeat what stands beside it */
  tooltip?: string | false;
  tooltipSide?: Side;
  size?: IconButtonSize;
  /**
   * Overrides the icon from the size table; the spinner of a busy button still follows the table.
   */
  iconSize?: IconSize;
  /** For a button that switches something: shows and tells whether it is on */
  pressed?: boolean;
  /**
   * Blocks presses but keeps the button focusable and undimmed, so the focus is not lost while
   * work runs.
   */
  busy?: boolean;
  /**
   * A non-empty text disables the button by itself, yet leaves it focusable so that the keyboard
   * can reach the explanation. Null, false and an empty text count as no reason.
   */
  disabledReason?: string | null | false;
  className?: string;
}

const SIZES: Record<IconButtonSize, { className: string; icon: IconSize }> = {
  md: { className: "size-8 rounded-md", icon: 16 },
  sm: { className: "size-7 rounded-sm", icon: 16 },
  xs: { className: "size-6 rounded-xs", icon: 14 },
  "2xs": { className: "size-5 rounded-[4px]", icon: 14 },
};

export function IconButton({
  icon,
  label,
  tooltip = label,
  tooltipSide,
  size = "sm",
  iconSize,
  pressed,
  busy = false,
  disabled = false,
  disabledReason,
  className,
  type = "button",
  ...rest
}: IconButtonProps) {
  // With "xs" and no `iconSize`, the icon is 14 and the spinner 12.
  const look = SIZES[size];
  return (
    <ControlTooltip content={disabledReason || tooltip} side={tooltipSide}>
      <Base
        {...rest}
        type={type}
        aria-label={label}
        aria-pressed={pressed}
        aria-busy={busy || undefined}
        aria-description={disabledReason || rest["aria-description"]}
        disabled={disabled || busy || Boolean(disabledReason)}
        focusableWhenDisabled={busy || Boolean(disabledReason)}
        className={classNames(
          "hover-fade inline-grid shrink-0 select-none place-items-center text-muted-foreground",
          "not-data-disabled:hover:bg-tint/7 not-data-disabled:hover:text-foreground not-data-disabled:active:bg-tint/12",
          "popped:bg-tint/7 popped:text-foreground aria-pressed:bg-tint/7 aria-pressed:text-foreground",
          look.className,
          !busy && (disabled || disabledReason) && "opacity-45",
          className,
        )}
      >
        {busy ? (
          <Spinner size={look.icon === 16 ? 14 : 12} />
        ) : (
          <Icon of={icon} size={iconSize ?? look.icon} />
        )}
      </Base>
    </ControlTooltip>
  );
}
