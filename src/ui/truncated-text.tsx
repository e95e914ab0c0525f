import { type ComponentPropsWithRef, type ReactNode, useState } from "react";
import { classNames } from "./class-names.ts";
import { ControlTooltip, type Side } from "./tooltip.tsx";

/** Text that ends in an ellipsis where there is no room, and shows itself whole in a tooltip only when it was cut. */
export function TruncatedText({
  lines = 1,
  full,
  tooltipSide,
  className,
  children,
  ...rest
}: ComponentPropsWithRef<"span"> & {
  lines?: 1 | 2 | 3;
  /** The whole text for the tooltip, if it differs from what is shown */
  full?: ReactNode;
  tooltipSide?: Side;
}) {
  const [cut, setCut] = useState(false);
  return (
    <ControlTooltip content={cut && (full ?? children)} side={tooltipSide}>
      <span
        {...rest}
        onPointerEnter={(event) => {
          const { scrollWidth, clientWidth, scrollHeight, clientHeight } = event.currentTarget;
          setCut(scrollWidth > clientWidth || scrollHeight > clientHeight);
          rest.onPointerEnter?.(event);
        }}
        className={classNames("min-w-0", LINES[lines], className)}
      >
        {children}
      </span>
    </ControlTooltip>
  );
}

const LINES = { 1: "truncate", 2: "line-clamp-2", 3: "line-clamp-3" };
