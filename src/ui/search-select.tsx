import { Combobox as Base } from "@base-ui/react/combobox";
import { useVirtualizer } from "@tanstack/react-virtual";
import { Check, Search } from "lucide-react";
import { type ReactElement, type ReactNode, useState } from "react";
import { classNames } from "./class-names.ts";
import { EmptyState } from "./empty-state.tsx";
import { Icon, type IconSource } from "./icon.tsx";
import { useKitTexts } from "./kit-texts.tsx";
import { menuPanel, menuRow } from "./menu.tsx";
import { fieldBox } from "./text-input.tsx";
import type { Side } from "./tooltip.tsx";

export interface SearchOption {
  id: string;
  label: string;
  icon?: IconSource;
  /** A quiet note at the row's end */
  note?: ReactNode;
}

const ROW_HEIGHT_PX = 28;

/**
 * A button that opens a searched list of any length: projects, branches. Typing narrows it by name; arrow keys and
 * Enter choose.
 */
export function SearchSelect({
  trigger,
  options,
  value,
  onValueChange,
  onOpenChange,
  onQueryChange,
  searchPlaceholder,
  emptyText,
  side = "bottom",
  align = "start",
  footer,
  className,
}: {
  trigger: ReactElement;
  options: readonly SearchOption[];
  /** The current one is checked */
  value: string | null;
  /** Without it the list is for reading only */
  onValueChange?: (id: string) => void;
  onOpenChange?: (open: boolean) => void;
  /** Where the screen looks up the options itself */
  onQueryChange?: (query: string) => void;
  searchPlaceholder: string;
  emptyText?: string;
  side?: Side;
  align?: "start" | "center" | "end";
  /** Further entries below the list; `close` closes the popup */
  footer?: (close: () => void) => ReactNode;
  className?: string;
}) {
  const texts = useKitTexts();
  const [open, setOpen] = useState(false);

  function changeOpen(next: boolean) {
    setOpen(next);
    onOpenChange?.(next);
  }

  return (
    <Base.Root<SearchOption>
      virtualized
      autoHighlight
      items={options}
      filter={onQueryChange ? null : undefined}
      itemToStringLabel={(option) => option.label}
      isItemEqualToValue={(option, other) => option.id === other.id}
      value={options.find((option) => option.id === value) ?? null}
      onValueChange={(option) => option && onValueChange?.(option.id)}
      onInputValueChange={(query) => onQueryChange?.(query)}
      open={open}
      onOpenChange={changeOpen}
    >
      <Base.Trigger render={trigger} />
      <Base.Portal>
        <Base.Positioner
          side={side}
          align={align}
          sideOffset={6}
          collisionPadding={8}
          className="z-50 outline-none"
        >
          <Base.Popup
            data-floating
            className={classNames(menuPanel, "flex w-64 flex-col overflow-hidden", className)}
          >
            <span className={classNames(fieldBox, "mb-1 h-7 shrink-0 rounded-sm px-2")}>
              <Icon of={Search} size={14} className="text-muted-foreground" />
              <Base.Input
                aria-label={searchPlaceholder}
                placeholder={searchPlaceholder}
                className="h-full min-w-0 flex-1 bg-transparent outline-none"
              />
            </span>
            <Base.Empty>
              <EmptyState title={emptyText ?? texts.noResults} />
            </Base.Empty>
            <Base.List className="min-h-0 outline-none">
              <Options open={open} />
            </Base.List>
            {footer?.(() => changeOpen(false))}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}

function Options({ open }: { open: boolean }) {
  const options = Base.useFilteredItems<SearchOption>();
  const [box, setBox] = useState<HTMLDivElement | null>(null);
  const virtualizer = useVirtualizer({
    enabled: open,
    count: options.length,
    getScrollElement: () => box,
    estimateSize: () => ROW_HEIGHT_PX,
    overscan: 12,
  });
  if (options.length === 0) return null;
  return (
    <div role="presentation" ref={setBox} className="max-h-72 overflow-y-auto overscroll-contain">
      <div role="presentation" className="relative" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map((item) => {
          const option = options[item.index];
          if (!option) return null;
          return (
            <Base.Item
              key={option.id}
              index={item.index}
              value={option}
              aria-setsize={options.length}
              aria-posinset={item.index + 1}
              className={classNames(menuRow, "absolute top-0 left-0 h-7")}
              style={{ transform: `translateY(${item.start}px)` }}
            >
              {option.icon && <Icon of={option.icon} className="text-muted-foreground" />}
              <span className="min-w-0 flex-1 truncate">{option.label}</span>
              {option.note && <span className="shrink-0 text-muted-foreground text-xs">{option.note}</span>}
              <Base.ItemIndicator className="text-muted-foreground">
                <Icon of={Check} size={14} />
              </Base.ItemIndicator>
            </Base.Item>
          );
        })}
      </div>
    </div>
  );
}
