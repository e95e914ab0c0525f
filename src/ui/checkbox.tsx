import { Checkbox as Base } from "@base-ui/react/checkbox";
import { Check, Minus } from "lucide-react";
import { type ReactNode, useId } from "react";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";

export function Checkbox({
  checked,
  onCheckedChange,
  indeterminate = false,
  disabled,
  label,
  className,
  ...rest
}: {
  checked: boolean;
  onCheckedChange: (checked: boolean) => void;
  /** Some of what it stands for is on */
  indeterminate?: boolean;
  disabled?: boolean;
  /** The text beside it; a click on it counts too */
  label?: ReactNode;
  "aria-label"?: string;
  className?: string;
}) {
  const labelId = useId();
  const box = (
    <Base.Root
      {...rest}
      aria-labelledby={label ? labelId : undefined}
      checked={checked}
      indeterminate={indeterminate}
      disabled={disabled}
      onCheckedChange={(next) => onCheckedChange(next)}
      className={checkMark(checked || indeterminate)}
    >
      <Base.Indicator>
        <Icon of={indeterminate ? Minus : Check} size={12} />
      </Base.Indicator>
    </Base.Root>
  );
  if (!label)
    return <span className={classNames("inline-flex", disabled && "opacity-45", className)}>{box}</span>;
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the box inside
    <label className={classNames("flex min-h-7 items-center gap-2", disabled && "opacity-45", className)}>
      {box}
      <span id={labelId}>{label}</span>
    </label>
  );
}

/** The square itself, for lists that mark their chosen entries */
export function checkMark(on: boolean): string {
  return classNames(
    "hover-fade grid size-4 shrink-0 place-items-center rounded-[4px]",
    on
      ? "bg-primary text-primary-foreground"
      : "bg-background inset-ring inset-ring-input hover:inset-ring-[color-mix(in_oklab,var(--foreground)_28%,var(--background))]",
  );
}
