import type { ComponentPropsWithRef } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";
import type { Tone } from "./tone.ts";

const TONES: Record<Tone, string> = {
  muted: "bg-tint/6 text-muted-foreground",
  foreground: "bg-tint/8 text-foreground",
  brand: "bg-brand/12 text-brand",
  info: "bg-info/12 text-info",
  success: "bg-success/12 text-success",
  warning: "bg-warning/12 text-warning",
  high: "bg-high/12 text-high",
  destructive: "bg-destructive/12 text-destructive",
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
