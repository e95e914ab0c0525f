import { type ComponentType, isValidElement, type ReactElement } from "react";
import { classNames } from "./class-names.ts";

/** A Lucide icon, any component that takes a class name, or a finished element such as an agent's logo. */
export type IconSource =
  ComponentType<{ className?: string; strokeWidth?: number | string }> | ReactElement<{ className?: string }>;

export type IconSize = 12 | 14 | 16 | 20;

// The smaller the icon, the stronger its line, so that all look equally dark.
const LOOKS: Record<IconSize, { className: string; strokeWidth: number }> = {
  12: { className: "size-3", strokeWidth: 2.25 },
  14: { className: "size-3.5", strokeWidth: 2 },
  16: { className: "size-4", strokeWidth: 1.75 },
  20: { className: "size-5", strokeWidth: 1.5 },
};

export function Icon({
  of: Source,
  size = 16,
  className,
}: {
  of: IconSource;
  size?: IconSize;
  className?: string;
}) {
  const look = LOOKS[size];
  const classes = classNames("shrink-0", look.className, className);
  if (isValidElement(Source))
    return <span className={classNames("inline-grid place-items-center", classes)}>{Source}</span>;
  const Drawn = Source as ComponentType<{
    className?: string;
    strokeWidth?: number;
    "aria-hidden"?: boolean;
  }>;
  return <Drawn className={classes} strokeWidth={look.strokeWidth} aria-hidden />;
}
