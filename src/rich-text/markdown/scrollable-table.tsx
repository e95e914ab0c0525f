import type { ReactNode } from "react";

/** Wide tables scroll by themselves; the text around them stays. */
export function ScrollableTable({ dir, children }: { dir?: string; children?: ReactNode }) {
  return (
    <div className="overflow-x-auto" dir={dir}>
      <table className="w-full border-collapse text-base tabular-nums">{children}</table>
    </div>
  );
}
