import { classNames } from "./class-names.ts";
import { TEXT_TONES, type Tone } from "./tone.ts";
import { ControlTooltip } from "./tooltip.tsx";

/** A state as a dot. `label` names it in a tooltip; leave it out only where the same text stands beside the dot. */
export function StatusDot({
  tone,
  label,
  tooltip = label,
  className,
}: {
  tone: Tone;
  label?: string;
  /** Where there is more to say than the name */
  tooltip?: string;
  className?: string;
}) {
  const dot = (
    <span
      {...(label ? { role: "img", "aria-label": label } : { "aria-hidden": true })}
      className={classNames(
        "inline-block size-[7px] shrink-0 rounded-full bg-current",
        TEXT_TONES[tone],
        className,
      )}
    />
  );
  return label ? <ControlTooltip content={tooltip}>{dot}</ControlTooltip> : dot;
}
