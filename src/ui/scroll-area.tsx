import type { ComponentPropsWithRef } from "react";
import { classNames } from "./class-names.ts";

/** A box that scrolls. `fade` softens the edge behind which there is more. */
export function ScrollArea({
  fade = false,
  direction = "vertical",
  className,
  ...rest
}: ComponentPropsWithRef<"div"> & { fade?: boolean; direction?: "vertical" | "horizontal" | "both" }) {
  return (
    <div
      {...rest}
      className={classNames("min-h-0 min-w-0", DIRECTIONS[direction], fade && "fade-edges", className)}
    />
  );
}

const DIRECTIONS = {
  vertical: "overflow-y-auto overflow-x-hidden",
  horizontal: "overflow-x-auto overflow-y-hidden",
  both: "overflow-auto",
};
