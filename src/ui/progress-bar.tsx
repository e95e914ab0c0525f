/*
 * Draws a bar whose fill takes `percent` of the width and tells assistive technology the same
 * share.
 */
import { classNames } from "./class-names.ts";
import { TEXT_TONES, type Tone } from "./tone.ts";

export function ProgressBar({
  percent,
  label,
  tone = "brand",
  className,
}: {
  /** 0 to 100 */
  percent: number;
  label: string;
  tone?: Tone;
  className?: string;
}) {
  // Keeps the fill within its track: 130 becomes 100, -5 becomes 0. The width keeps fractions,
  // while 33.4 is announced as 33.
  const shown = Math.min(100, Math.max(0, percent));
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(shown)}
      className={classNames("h-1 overflow-hidden rounded-full bg-tint/9", TEXT_TONES[tone], className)}
    >
      <div
        className="h-full rounded-full bg-current transition-[width] duration-200 ease-out"
        style={{ width: `${shown}%` }}
      />
    </div>
  );
}
