/*
 * Draws a row of toggle buttons from a list of options, with the one that matches `value` pressed.
 * The choice belongs to the caller: `value` goes to the base group as a one-element array, a click
 * on another option hands its value to `onValueChange`, and the row shows the new choice once the
 * caller passes it back in.
 */
import { Toggle } from "@base-ui/react/toggle";
import { ToggleGroup as Base } from "@base-ui/react/toggle-group";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";

/** Two to five short choices side by side, of which one holds */
export function ToggleGroup<Value extends string>({
  options,
  value,
  onValueChange,
  disabled,
  className,
  ...rest
}: {
  /**
   * `value` is also the React key, so it must differ between options: two with the same one would
   * both look pressed.
   */
  options: readonly { value: Value; label: string; icon?: IconSource }[];
  value: Value;
  onValueChange: (value: Value) => void;
  disabled?: boolean;
  "aria-label"?: string;
  className?: string;
}) {
  return (
    <Base<Value>
      {...rest}
      value={[value]}
      // A second click on the current choice would leave none; it is ignored.
      onValueChange={([next]) => next !== undefined && onValueChange(next)}
      disabled={disabled}
      className={classNames(
        "inline-flex shrink-0 rounded-[8px] bg-tint/6 p-0.5 data-disabled:opacity-45",
        className,
      )}
    >
      {options.map((option) => (
        <Toggle
          key={option.value}
          value={option.value}
          className={classNames(
            "hover-fade inline-flex h-7 select-none items-center justify-center gap-1.5 rounded-sm px-3 font-medium text-muted-foreground",
            "hover:text-foreground",
            "data-pressed:bg-card data-pressed:text-foreground data-pressed:shadow-sm data-pressed:ring data-pressed:ring-tint/7 dark:data-pressed:bg-accent",
          )}
        >
          {option.icon && <Icon of={option.icon} size={14} />}
          {option.label}
        </Toggle>
      ))}
    </Base>
  );
}
