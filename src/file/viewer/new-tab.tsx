/*
 * Offers the things that can be opened in a new tab, as a menu behind a plus button, as a plain
 * list, or by keyboard. All three take the same sources and end in the chosen one's `onSelect`. A
 * source counts as disabled as soon as its reason is not undefined, so even an empty reason blocks
 * it.
 */
import { Plus } from "lucide-react";
import { useEffect, useEffectEvent } from "react";
import { useTranslation } from "react-i18next";
import { classNames } from "#ui/class-names.ts";
import { Icon, type IconSource } from "#ui/icon.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { KeyHint } from "#ui/key-hint.tsx";
import { Menu, MenuItem } from "#ui/menu.tsx";
import { pageKeyIsFree } from "#ui/page-keys.ts";
import { Tooltip } from "#ui/tooltip.tsx";

/** Something that can be opened in a new tab. */
export interface NewTabSource {
  id: string;
  label: string;
  icon: IconSource;
  /** With Ctrl or Cmd. */
  shortcut?: { key: string; shift: boolean };
  /** Why it can't be opened now. */
  disabledReason?: string;
  onSelect(): void;
}

export function NewTabMenu({ sources }: { sources: NewTabSource[] }) {
  const { t } = useTranslation("agent");
  return (
    <Menu trigger={<IconButton icon={Plus} size="xs" label={t("file.newTab")} tooltipSide="bottom" />}>
      {sources.map(({ id, label, icon, shortcut, disabledReason, onSelect }) => (
        <MenuItem
          key={id}
          icon={icon}
          keepOpen={disabledReason !== undefined}
          disabledReason={disabledReason}
          keyShortcut={shortcut && nameOf(shortcut)}
          onSelect={onSelect}
        >
          {label}
        </MenuItem>
      ))}
    </Menu>
  );
}

/** The same where no tab is open. */
export function NewTabList({ sources }: { sources: NewTabSource[] }) {
  // The buttons are only marked with `aria-disabled`, since a truly disabled button could not take
  // focus; the click handler therefore has to test the reason itself.
  return (
    <ul className="m-auto w-64">
      {sources.map(({ id, label, icon, shortcut, disabledReason, onSelect }) => (
        <li key={id}>
          <Tooltip content={disabledReason} side="left">
            <button
              type="button"
              aria-disabled={disabledReason !== undefined}
              aria-keyshortcuts={shortcut && nameOf(shortcut)}
              onClick={() => disabledReason === undefined && onSelect()}
              className={classNames(
                "hover-fade flex h-9 w-full items-center gap-2.5 rounded-md px-3",
                disabledReason === undefined ? "hover:bg-tint/5" : "opacity-45",
              )}
            >
              <Icon of={icon} className="text-muted-foreground" />
              <span className="min-w-0 flex-1 truncate text-left">{label}</span>
              {shortcut && (
                <KeyHint keys={["⌘", ...(shortcut.shift ? ["⇧"] : []), shortcut.key.toUpperCase()]} />
              )}
            </button>
          </Tooltip>
        </li>
      ))}
    </ul>
  );
}

/**
 * The form that `aria-keyshortcuts` expects: key "t" with shift becomes "Meta+Shift+T".
 */
function nameOf({ key, shift }: NonNullable<NewTabSource["shortcut"]>): string {
  return `Meta+${shift ? "Shift+" : ""}${key.toUpperCase()}`;
}

export function useNewTabShortcuts(sources: NewTabSource[], enabled: boolean): void {
  // An effect event sees the sources of the latest render, so the listener need not be registered
  // anew when they change.
  const handle = useEffectEvent((event: KeyboardEvent) => {
    if (event.altKey || !(event.ctrlKey || event.metaKey)) return;
    // With Shift held the browser reports "T", so the key is lowered before comparing; a source
    // must give its letter keys in lower case. Shift has to match exactly, which lets two sources
    // share a letter. The first match wins.
    const source = sources.find(
      ({ shortcut }) => shortcut?.key === event.key.toLowerCase() && shortcut.shift === event.shiftKey,
    );
    if (!source || !pageKeyIsFree(event)) return;
    // Comes before the test for a reason, so the shortcut of a disabled source doesn't set off the
    // browser's own action either.
    event.preventDefault();
    if (source.disabledReason === undefined) source.onSelect();
  });
  useEffect(() => {
    if (!enabled) return;
    const listener = (event: KeyboardEvent) => handle(event);
    document.addEventListener("keydown", listener);
    return () => document.removeEventListener("keydown", listener);
  }, [enabled]);
}
