/*
 * Draws a line that folds and unfolds what is under it. The open state belongs to the caller, who
 * passes `collapsed` in and changes it in `onToggle`.
 */
import type { ReactNode } from "react";
import { Disclosure, DisclosurePanel, DisclosureTrigger } from "#ui/disclosure.tsx";

/** Steps behind a line that tells what they are. */
export function FoldSection({
  label,
  collapsed,
  onToggle,
  children,
}: {
  label: ReactNode;
  collapsed: boolean;
  /**
   * Declared without an argument: the caller derives the next state from its own `collapsed`.
   */
  onToggle(): void;
  children: ReactNode;
}) {
  return (
    <Disclosure open={!collapsed} onOpenChange={onToggle}>
      <DisclosureTrigger
        chevron
        className="flex h-7 w-full items-center gap-1.5 rounded-sm text-muted-foreground text-xs tabular-nums after:ml-1 after:h-px after:flex-1 after:bg-border hover:text-foreground"
      >
        {label}
      </DisclosureTrigger>
      <DisclosurePanel className="pt-1">{children}</DisclosurePanel>
    </Disclosure>
  );
}
