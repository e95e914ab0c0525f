import { Combobox as Base } from "@base-ui/react/combobox";
import { useVirtualizer, type Virtualizer } from "@tanstack/react-virtual";
import { Check, Search } from "lucide-react";
import { type ReactElement, type ReactNode, type Ref, useImperativeHandle, useRef, useState } from "react";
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

/** An entry below the list that is always there */
export interface SearchAction {
  label: string;
  icon: IconSource;
  checked?: boolean;
  onSelect: () => void;
}

type Rows = Virtualizer<HTMLElement, Element>;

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
  actions = [],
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
  actions?: readonly SearchAction[];
  className?: string;
}) {
  const texts = useKitTexts();
  const [open, setOpen] = useState(false);
  const [box, setBox] = useState<HTMLElement | null>(null);
  const rows = useRef<Rows>(null);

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
      onItemHighlighted={(option, { reason, index }) => {
        // A row that is out of sight isn't drawn, so the highlight can't scroll to it by itself.
        if (option && reason !== "pointer") queueMicrotask(() => rows.current?.scrollToIndex(index));
      }}
    >
      {/* The field inside is the combobox. This is the button that opens it, named by its text. */}
      <Base.Trigger render={trigger} role="button" />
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
            aria-label={searchPlaceholder}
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
            <Base.List
              ref={setBox}
              className="max-h-[294px] min-h-0 overflow-y-auto overscroll-contain outline-none"
            >
              <Options open={open} box={box} ref={rows} />
            </Base.List>
            {actions.length > 0 && (
              <div className="mt-1 flex shrink-0 flex-col border-t pt-1">
                {actions.map(({ label, icon, checked, onSelect }) => (
                  <button
                    key={label}
                    type="button"
                    aria-current={checked || undefined}
                    onClick={() => {
                      changeOpen(false);
                      onSelect();
                    }}
                    className={classNames(
                      menuRow,
                      "outline-offset-[-2px] hover:bg-accent focus-visible:bg-accent",
                    )}
                  >
                    <Icon of={icon} className="text-muted-foreground" />
                    <span className="min-w-0 flex-1 truncate">{label}</span>
                    {checked && <Icon of={Check} size={14} className="text-muted-foreground" />}
                  </button>
                ))}
              </div>
            )}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}

function Options({ open, box, ref }: { open: boolean; box: HTMLElement | null; ref: Ref<Rows> }) {
  const options = Base.useFilteredItems<SearchOption>();
  const virtualizer = useVirtualizer({
    enabled: open,
    count: options.length,
    getScrollElement: () => box,
    estimateSize: () => ROW_HEIGHT_PX,
    overscan: 12,
  });
  useImperativeHandle(ref, () => virtualizer);
  if (options.length === 0) return null;
  return (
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
            <span dir="auto" className="min-w-0 flex-1 truncate">
              {option.label}
            </span>
            {option.note && <span className="shrink-0 text-muted-foreground text-xs">{option.note}</span>}
            <Base.ItemIndicator className="text-muted-foreground">
              <Icon of={Check} size={14} />
            </Base.ItemIndicator>
          </Base.Item>
        );
      })}
    </div>
  );
}
