import type { ComponentPropsWithRef } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";
import type { Tone } from "./tone.ts";

// The text is a shade stronger than its tone: badges are small, and often lie on a selected row.
const TONES: Record<Tone, string> = {
  muted: "bg-tint/6 text-muted-foreground",
  foreground: "bg-tint/8 text-foreground",
  brand: "bg-brand/12 text-[color-mix(in_oklab,var(--color-brand)_82%,var(--foreground))]",
  info: "bg-info/12 text-[color-mix(in_oklab,var(--color-info)_82%,var(--foreground))]",
  success: "bg-success/12 text-[color-mix(in_oklab,var(--color-success)_82%,var(--foreground))]",
  warning: "bg-warning/12 text-[color-mix(in_oklab,var(--color-warning)_82%,var(--foreground))]",
  high: "bg-high/12 text-[color-mix(in_oklab,var(--color-high)_82%,var(--foreground))]",
  destructive: "bg-destructive/12 text-[color-mix(in_oklab,var(--destructive)_82%,var(--foreground))]",
};

export function Badge({
  tone = "muted",
  outline = false,
  icon,
  className,
  children,
  ...rest
}: ComponentPropsWithRef<"span"> & {
  tone?: Tone;
  /** A hairline instead of a ground, for plain facts such as "200K" */
  outline?: boolean;
  icon?: IconSource;
}) {
  return (
    <span
      {...rest}
      className={classNames(
        "inline-flex h-[18px] shrink-0 items-center gap-1 whitespace-nowrap rounded-xs px-1.5 font-medium text-2xs tabular-nums leading-none",
        TONES[tone],
        outline && "bg-transparent inset-ring inset-ring-border",
        className,
      )}
    >
      {icon && <Icon of={icon} size={12} />}
      {children}
    </span>
  );
}

/** How many wait, as a small filled pill */
export function CountBadge({ count, className }: { count: number; className?: string }) {
  return (
    <span
      className={classNames(
        "inline-flex h-4 min-w-4 shrink-0 items-center justify-center rounded-full bg-destructive px-1 font-semibold text-2xs text-background tabular-nums leading-none",
        className,
      )}
    >
      {count > 99 ? "99+" : count}
    </span>
  );
}
