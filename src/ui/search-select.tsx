/*
 * Puts a searchable, virtualized list behind a button supplied by the caller. Base UI's combobox
 * handles typing, highlighting and choosing, `useVirtualOptions` links its highlight to the
 * rendered rows, and the chosen id goes back through `onValueChange`. The open state lives here
 * and is only reported outwards. Extra actions stand below the list as ordinary buttons outside
 * the combobox's items.
 */
import { Combobox as Base } from "@base-ui/react/combobox";
import { Check, Search } from "lucide-react";
import { type ReactElement, type ReactNode, useState } from "react";
import { classNames } from "./class-names.ts";
import { EmptyState } from "./empty-state.tsx";
import { Icon, type IconSource } from "./icon.tsx";
import { useKitTexts } from "./kit-texts.tsx";
import { menuPanel, menuRow } from "./menu.tsx";
import { fieldBox } from "./text-input.tsx";
import type { Side } from "./tooltip.tsx";
import { useVirtualOptions, VirtualOptions } from "./virtual-options.tsx";

export interface SearchOption {
  /**
   * Identifies the option in the list, in `value` and in `onValueChange`, so it must be unique.
   */
  id: string;
  label: string;
  icon?: IconSource;
  /** A quiet note at the row's end */
  note?: ReactNode;
}

/** An entry below the list that is always there */
export interface SearchAction {
  /**
   * Serves as the React key too, so two actions of one list need different labels.
   */
  label: string;
  icon: IconSource;
  /**
   * Shows a check mark and sets `aria-current`; it doesn't affect `value`.
   */
  checked?: boolean;
  onSelect: () => void;
}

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
  /**
   * With `onQueryChange` these are shown as given, since the built-in filter is then off. Without
   * it the library narrows them by `label`.
   */
  options: readonly SearchOption[];
  /** The current one is checked */
  value: string | null;
  /** Without it the list is for reading only */
  onValueChange?: (id: string) => void;
  /**
   * Told of each opening and closing, including the closing caused by an action.
   */
  onOpenChange?: (open: boolean) => void;
  /** Where the screen looks up the options itself */
  onQueryChange?: (query: string) => void;
  /**
   * Used three times: as the field's placeholder, as its accessible name and as the name of the
   * panel.
   */
  searchPlaceholder: string;
  /**
   * Stands in place of the rows when nothing matches; otherwise the kit's own text does.
   */
  emptyText?: string;
  side?: Side;
  align?: "start" | "center" | "end";
  actions?: readonly SearchAction[];
  className?: string;
}) {
  const texts = useKitTexts();
  const [open, setOpen] = useState(false);
  // The two belong together: the root reports the highlighted item to `onItemHighlighted`, and
  // `list` goes to `VirtualOptions`, which renders the rows.
  const { list, onItemHighlighted } = useVirtualOptions<SearchOption>();

  // The one way to change the open state, used by the combobox and by the actions, so that the
  // local state and the caller's callback stay in step.
  function changeOpen(next: boolean) {
    setOpen(next);
    onOpenChange?.(next);
  }

  // Options are compared by `id`, so the check mark survives when the caller rebuilds the array
  // with new objects. A `value` that matches no option becomes `null`, and nothing is checked. A
  // `null` reported by the combobox is not passed on, so callers get nothing but ids. `filter` has
  // to be `null` to switch filtering off; `undefined` leaves the library's default in place.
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
      onItemHighlighted={onItemHighlighted}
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
            <VirtualOptions open={open} list={list} optionKey={(option: SearchOption) => option.id}>
              {(option) => (
                <>
                  {option.icon && <Icon of={option.icon} className="text-muted-foreground" />}
                  <span dir="auto" className="min-w-0 flex-1 truncate">
                    {option.label}
                  </span>
                  {option.note && (
                    <span className="shrink-0 text-muted-foreground text-xs">{option.note}</span>
                  )}
                  <Base.ItemIndicator className="text-muted-foreground">
                    <Icon of={Check} size={14} />
                  </Base.ItemIndicator>
                </>
              )}
            </VirtualOptions>
            {actions.length > 0 && (
              <div className="mt-1 flex shrink-0 flex-col border-t pt-1">
                {actions.map(({ label, icon, checked, onSelect }) => (
                  <button
                    key={label}
                    type="button"
                    aria-current={checked || undefined}
                    onClick={() => {
                      // These buttons are no combobox items, so choosing one doesn't close the
                      // list by itself. The closing is reported before the action runs, so
                      // whatever `onSelect` opens comes after it.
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
