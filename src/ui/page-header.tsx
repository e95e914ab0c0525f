import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { ScrollArea } from "./scroll-area.tsx";
import { SidebarToggle, useSidebar } from "./sidebar-frame.tsx";

/** Heads a page: the title on the left, what can be done on the right, and below both what the page is for. */
export function PageHeader({
  title,
  titleAfter,
  description,
  actions,
  className,
}: {
  /** A text becomes the page's heading; an element stays as it is */
  title: ReactNode;
  titleAfter?: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
  className?: string;
}) {
  const { headerAction } = useSidebar();
  return (
    <header className={className}>
      <div className="flex items-center justify-between gap-6">
        <div className="flex min-w-0 items-center gap-2">
          {typeof title === "string" ? (
            <h1 className="font-semibold text-2xl tracking-[-0.014em]">{title}</h1>
          ) : (
            title
          )}
          {titleAfter}
        </div>
        {(actions || headerAction) && (
          // Buttons are higher than a title alone, which stands at the same height on all pages.
          <div className="-my-0.5 flex shrink-0 items-center gap-2">
            {actions}
            {headerAction}
          </div>
        )}
      </div>
      {typeof description === "string" ? (
        <p className="mt-0.5 text-pretty text-muted-foreground">{description}</p>
      ) : (
        description
      )}
    </header>
  );
}

/** What a page with a heading stands in: it scrolls, and is no wider than is good to read. */
export function PageColumn({ children }: { children: ReactNode }) {
  const { expanded, narrow } = useSidebar();
  const hasToggle = narrow || !expanded;
  return (
    <>
      <SidebarToggle outside className="absolute top-2.5 left-2.5" />
      <ScrollArea
        // What scrolls passes beside the toggle, not under it; and a page that is long stands where a short one does.
        className={classNames("flex-1 [scrollbar-gutter:stable]", hasToggle && "mt-12")}
      >
        <div
          className={classNames(
            "mx-auto flex w-full max-w-4xl flex-col gap-6 p-6",
            hasToggle ? "pt-2" : "pt-14",
          )}
        >
          {children}
        </div>
      </ScrollArea>
    </>
  );
}
