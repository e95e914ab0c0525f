/*
 * Draws a controlled on/off control: the Base UI root handles the press, `SwitchMark` paints the
 * state from the same `checked`, and a `ControlTooltip` around both explains it.
 */
import { Switch as Base } from "@base-ui/react/switch";
import { classNames } from "./class-names.ts";
import { SwitchMark } from "./switch-mark.tsx";
import { ControlTooltip } from "./tooltip.tsx";

/** Shows `checked`, not the click: it stays where it is until the screen says otherwise. */
export function Switch({
  checked,
  onCheckedChange,
  disabled,
  disabledReason,
  tooltip,
  className,
  ...rest
}: {
  checked: boolean;
  onCheckedChange: (checked: boolean) => void;
  disabled?: boolean;
  /**
   * A reason drops each change before it reaches `onCheckedChange` and dims the switch, but does
   * not set `disabled`, so the switch can still take focus and tell why. It also takes the place
   * of `tooltip`.
   */
  disabledReason?: string | null | false;
  tooltip?: string;
  /** Where no `Field` or `SettingRow` gives it a name */
  "aria-label"?: string;
  "aria-labelledby"?: string;
  id?: string;
  className?: string;
}) {
  return (
    <ControlTooltip content={disabledReason || tooltip}>
      <Base.Root
        {...rest}
        checked={checked}
        onCheckedChange={(next) => !disabledReason && onCheckedChange(next)}
        disabled={disabled}
        aria-disabled={disabled || Boolean(disabledReason) || undefined}
        aria-description={disabledReason || undefined}
        className={classNames(
          "block shrink-0 cursor-default rounded-full",
          (disabled || disabledReason) && "opacity-45",
          className,
        )}
      >
        <SwitchMark checked={checked} />
      </Base.Root>
    </ControlTooltip>
  );
}
