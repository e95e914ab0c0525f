/*
 * Draws a one-pixel line, horizontal unless `vertical` is set, and hidden from assistive
 * technology.
 */
import { classNames } from "./class-names.ts";

export function Separator({ vertical = false, className }: { vertical?: boolean; className?: string }) {
  return (
    <div
      aria-hidden
      className={classNames("shrink-0 bg-border", vertical ? "w-px self-stretch" : "h-px w-full", className)}
    />
  );
}
