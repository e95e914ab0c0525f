import type { ReactNode } from "react";
import { Disclosure, DisclosurePanel, DisclosureTrigger } from "#ui/disclosure.tsx";

interface FoldProps {
  collapsed: boolean;
  children: ReactNode;
}

/** Steps behind a line that tells what they are. */
export function FoldSection({
  label,
  collapsed,
  onToggle,
  children,
}: FoldProps & { label: ReactNode; onToggle(): void }) {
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

/** More steps that follow the same fold. */
export function FoldBody({ collapsed, children }: FoldProps) {
  return (
    <Disclosure open={!collapsed}>
      <DisclosurePanel className="pt-1">{children}</DisclosurePanel>
    </Disclosure>
  );
}
