import { type ComponentPropsWithRef, type ReactNode, useState } from "react";
import { classNames } from "#ui/class-names.ts";
import { SectionHeader } from "#ui/collapsible-section.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { Icon, type IconSource } from "#ui/icon.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";

/** The panel is one long list, of which only what is in sight is drawn. */
export interface PanelRow {
  key: string;
  content: ReactNode;
}

export type PanelSection = ReturnType<typeof usePanelSections>;

/** Makes rows that fold away under a header. What the user has folded stays so while the panel is open. */
export function usePanelSections() {
  const [chosen, setChosen] = useState<Record<string, boolean>>({});
  return (
    { key, label, end, isSmall }: { key: string; label: string; end?: ReactNode; isSmall?: boolean },
    rows: PanelRow[],
    { foldedAtFirst = false } = {},
  ): PanelRow[] => {
    const folded = chosen[key] ?? foldedAtFirst;
    const header = (
      <SectionHeader
        label={label}
        collapsed={folded}
        onToggle={() => setChosen({ ...chosen, [key]: !folded })}
        actions={end && <span className="pr-1 font-normal tabular-nums">{end}</span>}
        className={isSmall ? "font-normal" : ""}
      />
    );
    return [{ key, content: header }, ...(folded ? [] : rows)];
  };
}

interface PanelEntryProps {
  icon: IconSource;
  label: string;
  /** Quiet words at the row's end. */
  end?: string;
  indented?: boolean;
}

/** A row that opens something. */
export function PanelButton({
  icon,
  label,
  end,
  indented,
  ...rest
}: PanelEntryProps & Omit<ComponentPropsWithRef<"button">, "className" | "children">) {
  return (
    <button
      type="button"
      {...rest}
      className={classNames(ENTRY, indented && "pl-8", "hover-fade -outline-offset-2 hover:bg-tint/5")}
    >
      <EntryContent icon={icon} label={label} end={end} />
    </button>
  );
}

/** A row that is there to be read. */
export function PanelText({ icon, label, end, indented, title }: PanelEntryProps & { title?: string }) {
  return (
    <div title={title} className={classNames(ENTRY, indented && "pl-8")}>
      <EntryContent icon={icon} label={label} end={end} />
    </div>
  );
}

const ENTRY = "flex h-7 w-full items-center gap-2 rounded-sm px-2 text-left";

function EntryContent({ icon, label, end }: PanelEntryProps) {
  return (
    <>
      <Icon of={icon} className="text-muted-foreground" />
      <TruncatedText tooltipSide="left" className="flex-1">
        {label}
      </TruncatedText>
      {end && <span className="max-w-2/5 shrink-0 truncate text-muted-foreground text-xs">{end}</span>}
    </>
  );
}

export function emptyRow(key: string, title: string, description: string): PanelRow {
  return {
    key: `${key}:empty`,
    content: <EmptyState title={title} description={description} className="py-3" />,
  };
}
