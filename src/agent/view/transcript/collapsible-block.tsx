/*
 * Draws a foldable step whose state comes from three sources: the initial props, the start or end
 * of streaming, and the reader's clicks. Streaming opens and closes the block only when asked to,
 * and a click ends that for as long as the block is mounted. The whole head is the trigger: it
 * lies over the line, while icon and label let the pointer through.
 */
import { ChevronRight } from "lucide-react";
import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import { classNames } from "#ui/class-names.ts";
import { Disclosure, DisclosurePanel, DisclosureTrigger } from "#ui/disclosure.tsx";
import { Icon, type IconSource } from "#ui/icon.tsx";

interface CollapsibleBlockProps {
  icon: IconSource;
  label: ReactNode;
  /** The step is at work; its label shimmers. */
  streaming?: boolean;
  /** Open while it streams, closed after, until the reader decides otherwise. */
  expandWhileStreaming?: boolean;
  isCollapsed?: boolean;
  onToggle?(collapsed: boolean): void;
  /** False where there is nothing to open. */
  collapsible?: boolean;
  variant?: "default" | "destructive";
  children?: ReactNode;
}

/** One step on the transcript's thread: an icon, a line, and a body that folds. */
export function CollapsibleBlock({
  icon,
  label,
  streaming = false,
  expandWhileStreaming = false,
  isCollapsed = false,
  onToggle,
  collapsible = true,
  variant = "default",
  children,
}: CollapsibleBlockProps) {
  const labelId = useId();
  // A block that is already streaming starts open even if isCollapsed is true. isCollapsed is read
  // only at mounting; later changes to it have no effect.
  const [collapsed, setCollapsed] = useState(expandWhileStreaming && streaming ? false : isCollapsed);
  // Refs, because neither this nor the last streaming state needs a new rendering when it changes.
  const toggledByUser = useRef(false);
  const streamed = useRef(streaming);
  useEffect(() => {
    // The effect also runs after mounting and when expandWhileStreaming changes. Without this
    // test, a finished block that was mounted open would fold at once.
    if (streamed.current === streaming) return;
    streamed.current = streaming;
    // Streaming from true to false gives collapsed true, and the other way round. onToggle isn't
    // told, as it reports only the reader's own clicks.
    if (expandWhileStreaming && !toggledByUser.current) setCollapsed(!streaming);
  }, [streaming, expandWhileStreaming]);
  // A block that can't fold stays closed whatever its state says.
  const open = collapsible && !collapsed;

  // The disclosure reports whether it is to be open, while state and callback speak of collapsed,
  // hence the negations.
  function toggle(next: boolean) {
    toggledByUser.current = true;
    setCollapsed(!next);
    onToggle?.(!next);
  }

  return (
    <div className="group/step" data-open={open || undefined}>
      <Disclosure open={open} onOpenChange={toggle} disabled={!collapsible}>
        <div
          className={classNames(
            "group/head relative flex h-7 items-center gap-2.5",
            variant === "destructive" ? "text-destructive" : "text-muted-foreground",
          )}
        >
          {collapsible && (
            <DisclosureTrigger
              aria-labelledby={labelId}
              className="-inset-x-1.5 absolute inset-y-0 rounded-sm"
            />
          )}
          <span className="pointer-events-none relative grid size-4 shrink-0 place-items-center">
            <Icon of={icon} className={classNames(collapsible && "group-hover/head:opacity-0")} />
            {collapsible && (
              <Icon
                of={ChevronRight}
                size={14}
                className={classNames(
                  "absolute opacity-0 transition-[rotate] duration-200 ease-out group-hover/head:opacity-100",
                  open && "rotate-90",
                )}
              />
            )}
          </span>
          <span
            id={labelId}
            className={classNames(
              "pointer-events-none relative flex min-w-0 flex-1 items-center",
              streaming && "[&_*]:text-inherit shimmer",
            )}
          >
            {label}
          </span>
        </div>
        <DisclosurePanel className="mt-0.5 mb-2.5 ml-[7.5px] border-input border-l pl-[17.5px]">
          {children}
        </DisclosurePanel>
      </Disclosure>
    </div>
  );
}
