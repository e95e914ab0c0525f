/*
 * Lets the user pick one of a short set of options from a list that drops from a field-like
 * button. The caller holds the value; the component looks up the matching option to fill the
 * button and reports a new choice. An optional first entry stands for no choice and travels
 * through the library as `null`, which is split off to `onClear` before it can reach
 * `onValueChange`.
 */
import { Select as Base } from "@base-ui/react/select";
import { Check, ChevronsUpDown } from "lucide-react";
import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";
import { menuPanel, menuRow } from "./menu.tsx";
import { fieldBox } from "./text-input.tsx";
import { ControlTooltip } from "./tooltip.tsx";

export interface SelectOption<Value extends string> {
  /**
   * Also the React key of the entry, so it must be unique within the list.
   */
  value: Value;
  label: string;
  /**
   * Appears in the list and, while this option is chosen, in the button, unless the select has an
   * icon of its own.
   */
  icon?: IconSource;
  /**
   * A second line in the list only; the button shows just the label.
   */
  description?: ReactNode;
  disabled?: boolean;
}

export interface SelectProps<Value extends string> {
  options: readonly SelectOption<Value>[];
  /** `null` when nothing is chosen */
  value: Value | null;
  /**
   * Never gets `null`; that case goes to `onClear`.
   */
  onValueChange: (value: Value) => void;
  /** With this text as a first entry, the choice can be taken back */
  emptyLabel?: string;
  /**
   * Called when the `emptyLabel` entry is picked. It needs that label, because without it the
   * entry isn't drawn.
   */
  onClear?: () => void;
  /**
   * Shown while no option matches, ahead of `emptyLabel`: with "Pick one" here and "None" there,
   * the button reads "Pick one".
   */
  placeholder?: string;
  disabled?: boolean;
  /**
   * A text disables the select even without `disabled`, and becomes both tooltip and accessible
   * description. `null`, `false` and an empty string have no effect, so a condition can be passed
   * in directly.
   */
  disabledReason?: string | null | false;
  /**
   * Sets the button's height and padding; the entries in the list keep their size.
   */
  size?: "md" | "sm";
  /** In front of whatever is chosen; otherwise the icon of that */
  icon?: IconSource;
  name?: string;
  /** Where no `Field` gives it a name */
  "aria-label"?: string;
  className?: string;
}

export function Select<Value extends string>({
  options,
  value,
  onValueChange,
  emptyLabel,
  onClear,
  placeholder,
  disabled,
  disabledReason,
  size = "md",
  icon,
  name,
  "aria-label": ariaLabel,
  className,
}: SelectProps<Value>) {
  // Undefined for `null` and also for a value missing from `options`. In both cases the button
  // falls back to the placeholder in muted text.
  const chosen = options.find((option) => option.value === value);
  const shownIcon = icon ?? chosen?.icon;
  // The disabled trigger keeps its pointer events through `data-disabled:pointer-events-auto`,
  // since the tooltip with the reason needs the pointer to be noticed there.
  return (
    <Base.Root<Value | null>
      name={name}
      value={value}
      disabled={disabled || Boolean(disabledReason)}
      onValueChange={(next) => (next === null ? onClear?.() : onValueChange(next))}
    >
      <ControlTooltip content={disabledReason}>
        <Base.Trigger
          aria-label={ariaLabel}
          aria-description={disabledReason || undefined}
          className={classNames(
            fieldBox,
            "select-none text-left data-disabled:pointer-events-auto data-disabled:opacity-45",
            size === "md" ? "h-8 px-2.5" : "h-7 rounded-sm px-2",
            className,
          )}
        >
          {shownIcon && <Icon of={shownIcon} className="text-muted-foreground" />}
          <Base.Value className={classNames("min-w-0 flex-1 truncate", !chosen && "text-muted-foreground")}>
            {chosen?.label ?? placeholder ?? emptyLabel}
          </Base.Value>
          <Icon of={ChevronsUpDown} size={14} className="text-muted-foreground" />
        </Base.Trigger>
      </ControlTooltip>
      <Base.Portal>
        <Base.Positioner
          alignItemWithTrigger={false}
          align="start"
          sideOffset={4}
          collisionPadding={8}
          className="z-50 outline-none"
        >
          <Base.Popup
            data-floating
            className={classNames(menuPanel, "min-w-(--anchor-width) max-w-[max(22rem,var(--anchor-width))]")}
          >
            <Base.List className="outline-none">
              {emptyLabel && (
                <Base.Item value={null} className={classNames(menuRow, "text-muted-foreground")}>
                  <Base.ItemText className="flex-1">{emptyLabel}</Base.ItemText>
                </Base.Item>
              )}
              {options.map((option) => (
                <Base.Item
                  key={option.value}
                  value={option.value}
                  disabled={option.disabled}
                  className={classNames(
                    menuRow,
                    option.description && "items-start py-1.5",
                    option.disabled && "opacity-45",
                  )}
                >
                  {option.icon && (
                    <Icon
                      of={option.icon}
                      className={classNames("text-muted-foreground", option.description ? "mt-0.5" : "")}
                    />
                  )}
                  <span className="min-w-0 flex-1">
                    <Base.ItemText className="block truncate">{option.label}</Base.ItemText>
                    {option.description && (
                      <span className="block text-muted-foreground text-xs">{option.description}</span>
                    )}
                  </span>
                  <Base.ItemIndicator className="mt-[3px] self-start text-muted-foreground">
                    <Icon of={Check} size={14} />
                  </Base.ItemIndicator>
                </Base.Item>
              ))}
            </Base.List>
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
