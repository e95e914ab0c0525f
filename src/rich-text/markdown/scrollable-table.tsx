import type { ReactNode } from "react";

/** Wide tables scroll by themselves; the text around them stays. */
export function ScrollableTable({ dir, children }: { dir?: string; children?: ReactNode }) {
  return (
    // Fading costs something in every frame, so only tables do that may well be too wide.
    <div className="overflow-x-auto has-[th:nth-child(6)]:fade-sides" dir={dir}>
      <table className="w-full border-collapse text-base tabular-nums">{children}</table>
    </div>
  );
}
