/*
 * Renders a combobox whose chosen values stand as chips before the text input, with a virtualized
 * list below. The caller owns the selection: picking an entry or removing a chip reports a new
 * array, which must come back as `value` to show. Typed text, the open state and the highlighted
 * row stay inside. On each render the options become a lookup of labels and a list of values, to
 * which the typed text may be added; the combobox filters that list by label.
 */
import { Combobox as Base } from "@base-ui/react/combobox";
import { Check, ChevronsUpDown, X } from "lucide-react";
import { useRef, useState } from "react";
import { checkMark } from "./checkbox.tsx";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";
import { useKitTexts } from "./kit-texts.tsx";
import { menuPanel } from "./menu.tsx";
import { Spinner } from "./spinner.tsx";
import { fieldBox } from "./text-input.tsx";
import { useVirtualOptions, VirtualOptions } from "./virtual-options.tsx";

/** Several choices out of a list, each a chip that can be taken out without opening the list. Typing narrows the list. */
export function MultiSelect<Value extends string>({
  options,
  value,
  onValueChange,
  onOpenChange,
  placeholder,
  loading = false,
  loadingText,
  emptyText,
  removeLabel,
  custom = false,
  disabled,
  className,
  ...rest
}: {
  /**
   * Entries are told apart by `value`, while `label` is what people see and search. If a value
   * occurs twice, the last label is the one shown for it.
   */
  options: readonly { value: Value; label: string }[];
  /** The chips show in this order */
  value: readonly Value[];
  /**
   * Gets the whole new selection, not just the entry that changed.
   */
  onValueChange: (value: Value[]) => void;
  /** The moment to load the options */
  onOpenChange?: (open: boolean) => void;
  /**
   * Shows only while nothing is chosen; the first chip removes it.
   */
  placeholder?: string;
  /**
   * Puts a spinner in place of the arrows, and the loading text where the list would say that it
   * is empty.
   */
  loading?: boolean;
  /** Otherwise the kit's word for "Loading" */
  loadingText?: string;
  /** What the list says when it has nothing to offer */
  emptyText?: string;
  /** Otherwise the kit's word for "Remove" */
  removeLabel?: (label: string) => string;
  /** What is typed can be chosen, too, and comes first in the list */
  custom?: boolean;
  disabled?: boolean;
  "aria-label"?: string;
  className?: string;
}) {
  // Throws without the provider around it, even if every text is passed as a prop.
  const texts = useKitTexts();
  // The popup is anchored to the whole field rather than to the input, whose place and width
  // change as chips wrap. Its width comes from this element, too.
  const box = useRef<HTMLDivElement>(null);
  // The combobox keeps its own open state; this copy exists to tell the virtualized list.
  const [isOpen, setIsOpen] = useState(false);
  const { list, onItemHighlighted } = useVirtualOptions<Value>();
  const labels = new Map(options.map((option) => [option.value, option.label]));
  // A chosen value may have no option, because the options are not loaded yet or because it was
  // typed. It then stands for itself, on the chip as in the list.
  const labelOf = (entry: Value) => labels.get(entry) ?? entry;
  const [typed, setTyped] = useState("");
  // A fresh array, so putting the typed entry in front leaves the caller's options alone.
  const offered = options.map((option) => option.value);
  // Spaces around the text are dropped, and text of nothing but spaces offers no entry.
  const own = typed.trim() as Value;
  // With the values "a" and "b", typing " c " offers "c", "a", "b" before filtering, while typing
  // "a" adds nothing. The comparison is with values, not labels. A typed value that is already
  // chosen is offered again with its check mark, so it can be unchosen there.
  if (custom && own && !labels.has(own)) offered.unshift(own);
  return (
    <Base.Root<Value, true>
      multiple
      virtualized
      items={offered}
      onInputValueChange={setTyped}
      itemToStringLabel={labelOf}
      value={[...value]}
      disabled={disabled}
      onValueChange={(next) => onValueChange(next)}
      onOpenChange={(next, details) => {
        // Choosing one leaves the list open for the next.
        if (!next && details.reason === "item-press") return details.cancel();
        // Reached only by changes that take effect: a close cancelled above neither alters this
        // copy nor reaches the caller.
        setIsOpen(next);
        onOpenChange?.(next);
      }}
      onItemHighlighted={onItemHighlighted}
    >
      <Base.InputGroup
        ref={box}
        className={classNames(
          fieldBox,
          "min-h-8 gap-1 py-[5px] pr-2.5 pl-[5px] data-disabled:opacity-45",
          className,
        )}
      >
        <Base.Chips className="flex min-w-0 flex-1 flex-wrap items-center gap-1">
          {value.map((entry) => (
            <Base.Chip
              key={entry}
              aria-label={labelOf(entry)}
              className="inline-flex h-[22px] min-w-0 items-center gap-0.5 rounded-xs bg-secondary pr-[3px] pl-[7px] text-xs outline-offset-0 focus:outline-2 focus:outline-ring"
            >
              <span className="truncate">{labelOf(entry)}</span>
              <Base.ChipRemove
                aria-label={(removeLabel ?? texts.remove)(labelOf(entry))}
                className="hover-fade grid size-4 place-items-center rounded-[3px] text-muted-foreground hover:bg-tint/9 hover:text-foreground"
              >
                <Icon of={X} size={12} />
              </Base.ChipRemove>
            </Base.Chip>
          ))}
          <Base.Input
            {...rest}
            placeholder={value.length > 0 ? undefined : placeholder}
            className="h-[22px] min-w-8 flex-1 bg-transparent pl-[5px] outline-none"
          />
        </Base.Chips>
        <Base.Trigger aria-hidden tabIndex={-1} className="shrink-0 text-muted-foreground">
          {loading ? <Spinner /> : <Icon of={ChevronsUpDown} size={14} />}
        </Base.Trigger>
      </Base.InputGroup>
      <Base.Portal>
        <Base.Positioner
          anchor={box}
          align="start"
          sideOffset={4}
          collisionPadding={8}
          className="z-50 outline-none"
        >
          <Base.Popup
            data-floating
            className={classNames(
              menuPanel,
              "flex w-(--anchor-width) max-w-(--available-width) flex-col overflow-hidden",
            )}
          >
            <Base.Empty className="not-empty:px-2 not-empty:py-1.5 text-muted-foreground">
              {loading ? (
                <span className="flex items-center gap-2">
                  <Spinner /> {loadingText ?? texts.loading}
                </span>
              ) : (
                (emptyText ?? texts.noResults)
              )}
            </Base.Empty>
            <VirtualOptions open={isOpen} list={list} optionKey={(entry: Value) => entry}>
              {(entry) => (
                <>
                  <span className={checkMark(value.includes(entry))}>
                    {value.includes(entry) && <Icon of={Check} size={12} />}
                  </span>
                  <span className="min-w-0 flex-1 truncate">{labelOf(entry)}</span>
                </>
              )}
            </VirtualOptions>
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
