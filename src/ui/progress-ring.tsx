import { classNames } from "./class-names.ts";
import { TEXT_TONES, type Tone } from "./tone.ts";

const SIZE = 24;
const INSET = 2;
const STROKE = 3;
const RADIUS = SIZE / 2 - INSET - STROKE / 2;
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;

/** A share of a whole, small enough for a toolbar. It is a picture only: what holds it says the numbers. */
export function ProgressRing({
  fraction,
  tone = "info",
  className,
}: {
  /** 0 to 1 */
  fraction: number;
  tone?: Tone;
  className?: string;
}) {
  const circle = {
    cx: SIZE / 2,
    cy: SIZE / 2,
    r: RADIUS,
    fill: "none",
    stroke: "currentColor",
    strokeWidth: STROKE,
  };
  return (
    <svg
      aria-hidden
      viewBox={`0 0 ${SIZE} ${SIZE}`}
      className={classNames("-rotate-90 size-5 shrink-0", TEXT_TONES[tone], className)}
    >
      <circle {...circle} opacity={0.2} />
      {fraction > 0 && (
        <circle
          {...circle}
          strokeLinecap="round"
          strokeDasharray={CIRCUMFERENCE}
          strokeDashoffset={CIRCUMFERENCE * (1 - Math.min(1, fraction))}
        />
      )}
    </svg>
  );
}
