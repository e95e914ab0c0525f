/*
 * Wraps a ghost Button around the chosen value, whose text is hidden until the container is wide
 * enough; the accessible name carries the value at any width.
 */
import { ChevronDown } from "lucide-react";
import { Button, type ButtonProps } from "#ui/button.tsx";
import { classNames } from "#ui/class-names.ts";
import type { IconSource } from "#ui/icon.tsx";

/** Says what is chosen; in a narrow composer its icon does. */
export function ToolbarMenuButton({
  icon,
  title,
  value,
  className,
  ...rest
}: Omit<ButtonProps, "value" | "title"> & {
  icon: IconSource;
  title: string;
  /**
   * If it equals title, the name is said once: "Model" and "Model" give "Model", "Model" and
   * "Fast" give "Model: Fast".
   */
  value: string;
}) {
  return (
    <Button
      {...rest}
      variant="ghost"
      size="sm"
      icon={icon}
      iconAfter={ChevronDown}
      aria-label={value === title ? title : `${title}: ${value}`}
      className={classNames("px-2 font-[450] text-muted-foreground", className)}
    >
      <span className="hidden max-w-40 truncate @lg:block">{value}</span>
    </Button>
  );
}
