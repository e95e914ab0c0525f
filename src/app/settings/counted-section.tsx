/*
 * Sets a heading with a number in brackets above its children; `count` is shown as given and not
 * compared with them, so the caller keeps both in step.
 */
import type { ReactNode } from "react";

/** A list's heading, which tells how long it is. */
export function CountedSection({
  title,
  count,
  description,
  children,
}: {
  title: string;
  count: number;
  description?: string;
  children: ReactNode;
}) {
  return (
    <section className="flex flex-col gap-2">
      <div>
        <h2 className="font-medium text-muted-foreground text-xs">
          {title} ({count})
        </h2>
        {description && <p className="text-muted-foreground text-xs">{description}</p>}
      </div>
      {children}
    </section>
  );
}
