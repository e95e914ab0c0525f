import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";

/** Joins a main button and the small one that opens its other choices */
export function ButtonGroup({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <div
      className={classNames(
        "inline-flex [&>button:not(:first-of-type)]:rounded-l-none [&>button:not(:last-of-type)]:rounded-r-none",
        // The focus ring lies over the neighbour.
        "[&>button:focus-visible]:relative [&>button:focus-visible]:z-1",
        "[&>button:not(:first-of-type)]:shadow-[inset_1px_0_color-mix(in_oklab,currentColor_24%,transparent)]",
        className,
      )}
    >
      {children}
    </div>
  );
}
