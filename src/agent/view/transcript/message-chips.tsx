import type { ReactNode } from "react";

/** A command, file or note that a prompt names, as a piece of its own in the text. */
export function MentionChip({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <span className="rounded-[4px] bg-brand/10 px-1 py-px font-medium text-brand" title={title}>
      {children}
    </span>
  );
}

export function SlashCommandChip({ name }: { name: string }) {
  return <MentionChip>/{name}</MentionChip>;
}
