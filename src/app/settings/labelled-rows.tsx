import type { ReactNode } from "react";

/** For controls that say their name to assistive technology by themselves, such as editors of rows. */
export function LabelledRows({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-1.5">
      <span aria-hidden className="font-medium leading-[18px]">
        {label}
      </span>
      {children}
    </div>
  );
}
