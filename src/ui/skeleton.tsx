import { classNames } from "./class-names.ts";

/** The shape of a line of text that is on its way */
export function Skeleton({ className }: { className?: string }) {
  return <span aria-hidden className={classNames("block h-2.5 rounded-xs bg-tint/7", className)} />;
}

// Uneven on purpose: equal bars look like a table.
const WIDTHS = ["w-3/5", "w-2/5", "w-1/2", "w-1/3", "w-7/12"];

/** Rows in the height of the rows to come, so that nothing jumps when they arrive */
export function SkeletonRows({
  count = 5,
  rowClassName = "h-7",
  className,
}: {
  count?: number;
  rowClassName?: string;
  className?: string;
}) {
  return (
    <div aria-hidden className={className}>
      {Array.from({ length: count }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike
        <div key={row} className={classNames("flex items-center px-2", rowClassName)}>
          <Skeleton className={WIDTHS[row % WIDTHS.length]} />
        </div>
      ))}
    </div>
  );
}
