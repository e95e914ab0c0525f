import { Dialog as Base } from "@base-ui/react/dialog";
import { Command } from "cmdk";
import { Search, X } from "lucide-react";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { classNames } from "./class-names.ts";
import { overlay } from "./dialog.tsx";
import { Icon, type IconSource } from "./icon.tsx";
import { IconButton } from "./icon-button.tsx";
import { useKitTexts } from "./kit-texts.tsx";
import { menuRow } from "./menu.tsx";

/**
 * A search over the whole page, raised above its centre. The rows are shown as given: the screen looks them up for
 * `query`. Arrow keys move, Enter chooses, Escape closes.
 */
export function CommandPalette({
  open,
  onOpenChange,
  label,
  placeholder,
  query,
  onQueryChange,
  pending = false,
  className,
  children,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Names the dialog for assistive technology */
  label: string;
  placeholder?: string;
  query: string;
  onQueryChange: (query: string) => void;
  /** The rows are not those for `query` yet: Enter right after typing waits for them and chooses the first. */
  pending?: boolean;
  className?: string;
  /** `CommandRow`s, or whatever says that there are none */
  children: ReactNode;
}) {
  const texts = useKitTexts();
  const list = useRef<HTMLDivElement>(null);
  const [current, setCurrent] = useState("");
  const [hasMoved, setMoved] = useState(false);
  const [isWaiting, setWaiting] = useState(false);

  // Other rows have come: the first of them is the current one, unless the user has gone on to another.
  useEffect(() => {
    const rows = [...(list.current?.querySelectorAll<HTMLElement>("[role=option]") ?? [])];
    const isThere = rows.some((row) => row.dataset.value === current);
    if (rows[0] && !pending && !(isThere && hasMoved)) setCurrent(rows[0].dataset.value ?? "");
  });

  useEffect(() => {
    if (!isWaiting || pending) return;
    setWaiting(false);
    list.current?.querySelector<HTMLElement>("[role=option]")?.click();
  }, [isWaiting, pending]);

  return (
    <Base.Root open={open} onOpenChange={(next) => onOpenChange(next)}>
      <Base.Portal>
        <Base.Backdrop className={overlay} />
        <Base.Popup
          data-floating
          aria-label={label}
          className={classNames(
            "dialog-motion -translate-x-1/2 fixed top-[14dvh] left-1/2 z-50 flex max-h-[60dvh] w-[40rem] max-w-[calc(100vw-3rem)] flex-col overflow-hidden rounded-2xl bg-popover text-foreground shadow-lg outline-none",
            className,
          )}
        >
          <Command
            shouldFilter={false}
            loop
            vimBindings={false}
            label={label}
            value={current}
            onValueChange={(value) => {
              setMoved(true);
              setCurrent(value);
            }}
            className="flex min-h-0 flex-col"
            onKeyDown={(event) => {
              if (event.key !== "Enter" || !pending || hasMoved || event.nativeEvent.isComposing) return;
              event.preventDefault();
              setWaiting(true);
            }}
          >
            <div className="flex h-12 shrink-0 items-center gap-2 border-b pr-2.5 pl-3">
              <Icon of={Search} className="text-muted-foreground" />
              <Command.Input
                value={query}
                onValueChange={(text) => {
                  setMoved(false);
                  setWaiting(false);
                  onQueryChange(text);
                }}
                placeholder={placeholder}
                className="h-full min-w-0 flex-1 bg-transparent text-base outline-none"
              />
              <IconButton icon={X} label={texts.close} tooltip={false} onClick={() => onOpenChange(false)} />
            </div>
            <Command.List ref={list} className="min-h-0 overflow-y-auto overscroll-contain p-1">
              {children}
            </Command.List>
          </Command>
        </Base.Popup>
      </Base.Portal>
    </Base.Root>
  );
}

export function CommandRow({
  value,
  onSelect,
  icon,
  end,
  className,
  children,
}: {
  /** Tells the row from all others */
  value: string;
  onSelect: () => void;
  icon?: IconSource;
  end?: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  return (
    <Command.Item
      value={value}
      onSelect={onSelect}
      className={classNames(menuRow, "min-h-8 data-[selected=true]:bg-accent", className)}
    >
      {icon && <Icon of={icon} className="text-muted-foreground" />}
      <span dir="auto" className="min-w-0 flex-1 truncate">
        {children}
      </span>
      {end && <span className="shrink-0 text-muted-foreground text-xs">{end}</span>}
    </Command.Item>
  );
}
