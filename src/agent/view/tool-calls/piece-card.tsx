/** Something that an agent has made or found, as a small card that opens it. */
import type { ReactNode } from "react";
import { Card, ClickableCard } from "#ui/card.tsx";
import { Icon, type IconSource } from "#ui/icon.tsx";

/**
 * Lays out small cards under a heading and draws the single card. The grid has two columns, and
 * three once its own container, not the window, is wide enough. PieceCard builds one content for
 * both of its forms and lets onClick decide between a clickable card and a still one.
 */
export function PieceGrid({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title} className="@container mt-4 pb-px">
      <h3 className="mb-1.5 text-muted-foreground text-xs">{title}</h3>
      <div className="grid grid-cols-2 gap-2 @xl:grid-cols-3">{children}</div>
    </section>
  );
}

export function PieceCard({
  icon,
  name,
  detail,
  label = name,
  tooltip,
  onClick,
}: {
  icon: IconSource;
  name: string;
  detail?: string;
  /**
   * Reaches just the clickable form, and is the name unless the caller gives other words.
   */
  label?: string;
  tooltip?: string;
  /** Absent for what nothing here can show. */
  onClick?: () => void;
}) {
  const content = (
    <div className="pointer-events-none flex h-full min-w-0 items-center gap-2.5" title={tooltip}>
      <Icon of={icon} className="text-muted-foreground" />
      <div className="min-w-0">
        <p className="truncate font-medium">{name}</p>
        {detail && <p className="truncate text-muted-foreground text-xs">{detail}</p>}
      </div>
    </div>
  );
  if (!onClick) return <Card className="px-3 py-2">{content}</Card>;
  return (
    <ClickableCard label={label} onClick={onClick} className="px-3! py-2!">
      {content}
    </ClickableCard>
  );
}
