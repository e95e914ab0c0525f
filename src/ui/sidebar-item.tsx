import { type ComponentPropsWithRef, type ReactNode, useContext, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { CountBadge } from "./badge.tsx";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";
import { SidebarContext } from "./sidebar-frame.tsx";
import { Spinner } from "./spinner.tsx";
import { TruncatedText } from "./truncated-text.tsx";

export interface SidebarItemProps
  extends Omit<ComponentPropsWithRef<"button">, "className" | "style" | "children"> {
  icon?: IconSource;
  label: string;
  /** Tells the row from others with the same label */
  hint?: string;
  /** The page or conversation that is open */
  active?: boolean;
  /** The one entry that starts something new */
  raised?: boolean;
  muted?: boolean;
  /** At work: keeps the focus, shows a spinner and ignores clicks */
  busy?: boolean;
  /** Under a group: its text meets the texts of the rows with icons */
  indented?: boolean;
  /** How many wait */
  count?: number;
  /** A state at the end of the row */
  status?: ReactNode;
  /**
   * Icon buttons of size `2xs`, shown on hover, on focus and while one of their menus is open; in a narrow window always.
   * They are first drawn when the pointer or the focus comes to the row, since a list may bring many rows at once.
   */
  actions?: ReactNode;
  /** Names of the actions, for those who come to them with neither pointer nor focus, as screen readers do */
  actionNames?: readonly string[];
  className?: string;
}

/** A row of the sidebar. Names never jump: while the actions show, the name fades under them. */
export function SidebarItem({
  icon,
  label,
  hint,
  active = false,
  raised = false,
  muted = false,
  busy = false,
  indented = false,
  count = 0,
  status,
  actions,
  actionNames = [],
  className,
  ...rest
}: SidebarItemProps) {
  const isNarrow = useContext(SidebarContext)?.narrow ?? false;
  const [isAwake, setAwake] = useState(false);
  const item = useRef<HTMLDivElement>(null);
  const isDrawn = Boolean(actions) && (isAwake || isNarrow);
  const appearOnHover = isDrawn && !isNarrow;

  /** At once: what a press begins on must still be there when it ends. */
  const wake = () => flushSync(() => setAwake(true));

  function wakeAndPress(name: string) {
    wake();
    item.current?.querySelector<HTMLElement>(`[aria-label="${CSS.escape(name)}"]`)?.click();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only gets the controls inside ready
    <div
      ref={item}
      onPointerEnter={isAwake ? undefined : wake}
      onFocus={() => setAwake(true)}
      className={classNames(
        "group/item hover-fade relative flex h-7 w-full min-w-0 items-center rounded-sm",
        isAwake && "outline-offset-[-2px] outline-ring has-[[data-face]:focus-visible]:outline-2",
        raised ? "bg-card shadow-sm ring ring-border" : "hover:bg-tint/5",
        active && "bg-tint/8.5 hover:bg-tint/8.5",
        className,
      )}
    >
      <div className="relative flex h-full min-w-0 flex-1 items-center">
        <button
          // The name is exactly the label, whatever the icon or the hint says.
          aria-label={label}
          aria-description={hint}
          {...rest}
          type="button"
          data-face
          aria-disabled={busy || undefined}
          onClick={busy ? undefined : rest.onClick}
          aria-current={active ? "page" : undefined}
          className={classNames(
            "flex h-full min-w-0 flex-1 items-center gap-2 rounded-sm px-2 text-left text-foreground/88 outline-none",
            (active || raised) && "font-medium text-foreground",
            muted && "text-muted-foreground",
            indented && !icon && "pl-8",
            appearOnHover && FADE_UNDER_ACTIONS,
          )}
        >
          {icon && <Icon of={icon} className={active || raised ? "" : "text-muted-foreground"} />}
          {/* A name in Arabic keeps its order of letters, and its place beside the icon. */}
          <TruncatedText dir="auto" tooltipSide="right" className={hint ? "" : "flex-1"}>
            {label}
          </TruncatedText>
          {hint && (
            <span dir="auto" className="min-w-0 flex-1 truncate text-muted-foreground text-xs">
              {hint}
            </span>
          )}
          {busy && <Spinner size={12} />}
        </button>
        {(isDrawn || actionNames.length > 0) && (
          <span
            data-actions
            className={classNames(
              "flex items-center gap-0.5",
              isNarrow ? "pr-1" : "absolute right-1 opacity-0",
              appearOnHover &&
                "group-[:is(:hover,:has(:focus-visible,[aria-haspopup][aria-expanded=true]))]/item:opacity-100",
            )}
          >
            {isDrawn
              ? actions
              : actionNames.map((name) => (
                  <button
                    key={name}
                    type="button"
                    tabIndex={-1}
                    aria-label={name}
                    className="size-5"
                    onClick={() => wakeAndPress(name)}
                  />
                ))}
          </span>
        )}
      </div>
      {(status || count > 0) && (
        <span className="flex shrink-0 items-center gap-1.5 pr-2">
          {status}
          {count > 0 && <CountBadge count={count} />}
        </span>
      )}
    </div>
  );
}

// The name fades where the actions stand, which depends on how many there are.
const FADE_UNDER_ACTIONS = classNames(
  "group-[:is(:hover,:has(:focus-visible,[aria-haspopup][aria-expanded=true]))]/item:[mask-image:linear-gradient(to_left,transparent_var(--actions),#000_calc(var(--actions)+20px))]",
  "[--actions:26px] group-has-[[data-actions]>button:nth-of-type(2)]/item:[--actions:48px] group-has-[[data-actions]>button:nth-of-type(3)]/item:[--actions:70px]",
);
