import type { ReactNode } from "react";

/** Wide tables scroll by themselves; the text around them stays. */
export function ScrollableTable({ dir, children }: { dir?: string; children?: ReactNode }) {
  return (
    <div className="fade-sides overflow-x-auto" dir={dir}>
      <table className="w-full border-collapse text-base tabular-nums">{children}</table>
    </div>
  );
}
