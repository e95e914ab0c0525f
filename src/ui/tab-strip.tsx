import { X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";
import { IconButton } from "./icon-button.tsx";
import { TruncatedText } from "./truncated-text.tsx";

export interface StripTab {
  id: string;
  title: string;
  icon?: IconSource;
}

/** Open documents as a line of tabs that can be closed; the active one is always scrolled into view. */
export function TabStrip({
  tabs,
  activeId,
  onSelect,
  onClose,
  closeLabel,
  end,
  className,
  "aria-label": ariaLabel,
}: {
  tabs: readonly StripTab[];
  activeId: string | null;
  onSelect: (id: string) => void;
  onClose: (id: string) => void;
  closeLabel: string;
  /** Buttons right behind the last tab, for example "new tab" */
  end?: ReactNode;
  className?: string;
  "aria-label"?: string;
}) {
  const idPrefix = useId();
  const strip = useRef<HTMLDivElement>(null);
  const closedByKey = useRef(false);
  const active = tabs.some((tab) => tab.id === activeId) ? activeId : tabs[0]?.id;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the number of tabs moves the active one
  useEffect(() => {
    const tab = strip.current?.querySelector<HTMLElement>("[aria-selected='true']");
    tab?.parentElement?.scrollIntoView({ block: "nearest", inline: "nearest" });
    // A tab wider than the strip shows the end with its button.
    const edge = strip.current?.getBoundingClientRect().right ?? 0;
    const behind = (tab?.parentElement?.getBoundingClientRect().right ?? 0) - edge;
    if (behind > 0) strip.current?.scrollBy(behind, 0);
    // Behind the last tab one goes on with what opens the next.
    if (closedByKey.current) (tab ?? strip.current?.parentElement?.querySelector("button"))?.focus();
    closedByKey.current = false;
  }, [activeId, tabs.length]);

  function moveByKey(event: KeyboardEvent, index: number) {
    const last = tabs.length - 1;
    const target = { ArrowRight: index + 1, ArrowLeft: index - 1, Home: 0, End: last }[event.key];
    const next = target === undefined ? undefined : tabs[(target + tabs.length) % tabs.length];
    if (next) {
      event.preventDefault();
      onSelect(next.id);
      document.getElementById(`${idPrefix}${next.id}`)?.focus();
    } else if (event.key === "Delete") {
      event.preventDefault();
      closedByKey.current = true;
      onClose(tabs[index]?.id ?? "");
    }
  }

  return (
    <div className={classNames("flex min-w-0 items-center gap-0.5", className)}>
      {/* Each tab has a close button beside it, which a tab list may not hold; so the list only names its tabs. */}
      <div role="tablist" aria-label={ariaLabel} aria-owns={tabs.map((tab) => idPrefix + tab.id).join(" ")} />
      <div
        ref={strip}
        // Most wheels turn one way only.
        onWheel={({ deltaX, deltaY, currentTarget }) => {
          if (deltaX === 0) currentTarget.scrollLeft += deltaY;
        }}
        className="fade-sides flex min-w-0 scroll-px-7 gap-0.5 overflow-x-auto [scrollbar-width:none]"
      >
        {tabs.map((tab, index) => {
          const selected = tab.id === active;
          return (
            <div
              key={tab.id}
              className={classNames(
                "group/tab hover-fade relative flex h-7 max-w-44 shrink-0 items-center rounded-sm text-muted-foreground",
                selected ? "bg-tint/8 text-foreground" : "hover:bg-tint/5 hover:text-foreground",
              )}
            >
              <button
                type="button"
                role="tab"
                id={idPrefix + tab.id}
                aria-selected={selected}
                tabIndex={selected ? 0 : -1}
                onClick={() => onSelect(tab.id)}
                onAuxClick={(event) => event.button === 1 && onClose(tab.id)}
                onKeyDown={(event) => moveByKey(event, index)}
                className={classNames(
                  "flex h-full min-w-0 flex-1 items-center gap-1.5 rounded-sm pl-2 -outline-offset-2",
                  // The close button has its room on the active tab; on others the title fades under it.
                  selected
                    ? "pr-7"
                    : "pr-2 group-hover/tab:[mask-image:linear-gradient(to_left,transparent_22px,#000_40px)]",
                )}
              >
                {tab.icon && <Icon of={tab.icon} size={14} />}
                <TruncatedText tooltipSide="bottom">{tab.title}</TruncatedText>
              </button>
              <IconButton
                icon={X}
                iconSize={12}
                size="2xs"
                label={closeLabel}
                tooltip={false}
                onClick={() => onClose(tab.id)}
                className={classNames(
                  "absolute right-1",
                  !selected && "opacity-0 focus-visible:opacity-100 group-hover/tab:opacity-100",
                )}
              />
            </div>
          );
        })}
      </div>
      {end}
    </div>
  );
}
