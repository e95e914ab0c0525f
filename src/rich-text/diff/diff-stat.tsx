import { classNames } from "#ui/class-names.ts";

/** How many lines a change adds and takes away. */
export function DiffStat({
  additions,
  deletions,
  className,
}: {
  additions: number;
  /** Left out for a new file. */
  deletions?: number;
  className?: string;
}) {
  return (
    <span className={classNames("shrink-0 text-xs tabular-nums", className)}>
      <span className="text-success">+{additions}</span>
      {deletions !== undefined && <span className="text-destructive"> -{deletions}</span>}
    </span>
  );
}
