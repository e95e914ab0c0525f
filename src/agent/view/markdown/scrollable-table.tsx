import type { ReactNode } from "react";

/** Wide tables scroll by themselves; the text around them stays. */
export function ScrollableTable({ children }: { children?: ReactNode }) {
  return (
    <div className="overflow-x-auto">
      <table className="w-full border-collapse text-base tabular-nums">{children}</table>
    </div>
  );
}
