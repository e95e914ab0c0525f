import { classNames } from "./class-names.ts";

/** Says "at work". Give it a `label` when no text beside it tells what is going on. */
export function Spinner({
  label,
  size = 14,
  className,
}: {
  label?: string;
  size?: 12 | 14 | 20;
  className?: string;
}) {
  return (
    <span
      {...(label ? { role: "status", "aria-label": label } : { "aria-hidden": true })}
      style={{ width: size, height: size }}
      className={classNames(
        "inline-block shrink-0 animate-spinner rounded-full border-[1.75px] border-current/22 border-t-current text-muted-foreground",
        className,
      )}
    />
  );
}
