/*
 * Draws the kit's button and lends its look to other elements. Variant and size each pick a set of
 * classes, which `buttonLook` joins; `Button` adds the behaviour on top: icons, a spinner while
 * busy, and a tooltip. Being busy, disabled or blocked for a reason all stop clicks, but they
 * differ in focus and in looks.
 */
import { Button as Base } from "@base-ui/react/button";
import type { ComponentPropsWithRef, ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";
import { Spinner } from "./spinner.tsx";
import { ControlTooltip } from "./tooltip.tsx";

export type ButtonVariant = "primary" | "secondary" | "ghost" | "destructive" | "destructive-solid" | "link";
/** 32 px in forms, 28 in bars, 24 in rows */
export type ButtonSize = "md" | "sm" | "xs";

/**
 * `style` is left out, so the looks can be adjusted only through `className`, which is a plain
 * string here. Other button attributes, such as `onClick` and `ref`, pass through to the base
 * button.
 */
export interface ButtonProps extends Omit<ComponentPropsWithRef<"button">, "className" | "style"> {
  /** `primary` for the one next action of a view, `destructive-solid` for the final step of a deletion */
  variant?: ButtonVariant;
  size?: ButtonSize;
  icon?: IconSource;
  iconAfter?: IconSource;
  /** At work: keeps its colour and the focus, shows a spinner and ignores clicks */
  busy?: boolean;
  /**
   * Gives way to `disabledReason` when there is one.
   */
  tooltip?: ReactNode;
  /** Why the button does nothing now; it stays in reach and tells the reason */
  disabledReason?: string | null | false;
  className?: string;
  children?: ReactNode;
}

export function Button({
  variant = "secondary",
  size = "md",
  icon,
  iconAfter,
  busy = false,
  disabled = false,
  tooltip,
  disabledReason,
  className,
  children,
  type = "button",
  ...rest
}: ButtonProps) {
  // "sm" and "xs" share the smaller pictures: a spinner of 12 instead of 14, an icon of 14 instead
  // of 16.
  const small = size !== "md";
  // With `busy` or a reason the button stays focusable, so the keyboard doesn't lose its place and
  // can reach the explanation; plain `disabled` gives no such focus. Busy buttons aren't dimmed,
  // even when also disabled. The caller's attributes are spread first, so they can't override the
  // ones set after them.
  return (
    <ControlTooltip content={disabledReason || tooltip}>
      <Base
        {...rest}
        type={type}
        disabled={disabled || busy || Boolean(disabledReason)}
        focusableWhenDisabled={busy || Boolean(disabledReason)}
        aria-busy={busy || undefined}
        aria-description={disabledReason || rest["aria-description"]}
        className={classNames(
          buttonLook(variant, size),
          !busy && (disabled || disabledReason) && "opacity-45",
          className,
        )}
      >
        {busy ? (
          <Spinner size={small ? 12 : 14} className="text-current" />
        ) : (
          icon && <Icon of={icon} size={small ? 14 : 16} className="-ml-0.5" />
        )}
        {children}
        {iconAfter && <Icon of={iconAfter} size={12} className="-mr-0.5" />}
      </Base>
    </ControlTooltip>
  );
}

/**
 * Hover and active colours depend on `not-data-disabled`, because a button that is kept focusable
 * while disabled can still be pointed at and would otherwise look as if it could be pressed.
 */
const VARIANTS: Record<ButtonVariant, string> = {
  primary:
    "bg-primary text-primary-foreground not-data-disabled:hover:bg-[color-mix(in_oklab,var(--primary)_88%,var(--background))] not-data-disabled:active:bg-[color-mix(in_oklab,var(--primary)_78%,var(--background))]",
  secondary:
    "bg-card text-foreground shadow-sm inset-ring inset-ring-input not-data-disabled:hover:bg-[color-mix(in_oklab,var(--foreground)_4%,var(--card))] not-data-disabled:active:bg-[color-mix(in_oklab,var(--foreground)_9%,var(--card))]",
  ghost:
    "text-foreground not-data-disabled:hover:bg-tint/6 not-data-disabled:active:bg-tint/11 popped:bg-tint/8",
  destructive:
    "bg-destructive/9 text-destructive not-data-disabled:hover:bg-destructive/15 not-data-disabled:hover:text-[color-mix(in_oklab,var(--destructive)_78%,var(--foreground))] not-data-disabled:active:bg-destructive/21 not-data-disabled:active:text-[color-mix(in_oklab,var(--destructive)_78%,var(--foreground))]",
  "destructive-solid":
    "bg-destructive text-background not-data-disabled:hover:bg-[color-mix(in_oklab,var(--destructive)_90%,var(--foreground))] not-data-disabled:active:bg-[color-mix(in_oklab,var(--destructive)_80%,var(--foreground))]",
  link: "text-brand underline-offset-3 not-data-disabled:hover:underline not-data-disabled:active:text-[color-mix(in_oklab,var(--color-brand)_75%,var(--foreground))]",
};

/**
 * Only "xs" sets a text size and a gap of its own; the other two use the shared gap from
 * `buttonLook`.
 */
const SIZES: Record<ButtonSize, string> = {
  md: "h-8 rounded-md px-3",
  sm: "h-7 rounded-sm px-2.5",
  xs: "h-6 gap-1 rounded-xs px-2 text-xs",
};

/** The classes of a button, for links that should look like one */
export function buttonLook(variant: ButtonVariant = "secondary", size: ButtonSize = "md"): string {
  // The classes for "link" come last, after those of the size, whose fixed height and side padding
  // don't suit text within a line.
  return classNames(
    "hover-fade inline-flex shrink-0 select-none items-center justify-center gap-1.5 whitespace-nowrap font-medium",
    SIZES[size],
    VARIANTS[variant],
    variant === "link" && "h-auto rounded-xs px-0",
  );
}
