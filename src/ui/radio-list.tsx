/*
 * Draws a group of labelled radio buttons from an array of options. The chosen value belongs to
 * the caller: it comes in through `value`, and a click or key press only reports the wish for
 * another through `onValueChange`.
 */
import { Radio } from "@base-ui/react/radio";
import { RadioGroup } from "@base-ui/react/radio-group";
import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";

/** A few choices of which one holds, all in sight */
export function RadioList<Value extends string>({
  options,
  value,
  onValueChange,
  disabled,
  className,
  ...rest
}: {
  /**
   * `value` is also the React key of its row, so it must not occur twice.
   */
  options: readonly { value: Value; label: ReactNode; description?: ReactNode; disabled?: boolean }[];
  /**
   * With `null` no radio is checked.
   */
  value: Value | null;
  /**
   * The cast to `Value` in the handler holds because the radios get their values from `options`
   * alone.
   */
  onValueChange: (value: Value) => void;
  /**
   * Switches off the whole group, while an option's own flag switches off just that one. Either of
   * them dims the row.
   */
  disabled?: boolean;
  "aria-label"?: string;
  "aria-labelledby"?: string;
  className?: string;
}) {
  return (
    <RadioGroup
      {...rest}
      value={value}
      disabled={disabled}
      onValueChange={(next) => onValueChange(next as Value)}
      className={classNames("flex flex-col", className)}
    >
      {options.map((option) => (
        // biome-ignore lint/a11y/noLabelWithoutControl: the control is the radio inside
        <label
          key={option.value}
          className={classNames(
            "flex min-h-7 gap-2",
            option.description ? "items-start py-1" : "items-center",
            (disabled || option.disabled) && "opacity-45",
          )}
        >
          <Radio.Root
            value={option.value}
            disabled={option.disabled}
            className={classNames(
              "hover-fade grid size-4 shrink-0 place-items-center rounded-full",
              "bg-background inset-ring inset-ring-input hover:inset-ring-[color-mix(in_oklab,var(--foreground)_28%,var(--background))]",
              "data-checked:bg-primary data-checked:text-primary-foreground data-checked:inset-ring-transparent",
              option.description && "mt-0.5",
            )}
          >
            <Radio.Indicator className="size-1.5 rounded-full bg-current" />
          </Radio.Root>
          <span>
            {option.label}
            {option.description && (
              <span className="block text-muted-foreground text-xs">{option.description}</span>
            )}
          </span>
        </label>
      ))}
    </RadioGroup>
  );
}
