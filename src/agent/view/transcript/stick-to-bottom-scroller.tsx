import { ArrowDown } from "lucide-react";
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { classNames } from "#ui/class-names.ts";
import { IconButton } from "#ui/icon-button.tsx";
import { watchHand } from "./hand-watch.ts";

const NEAR_BOTTOM_PX = 64;
const AT_BOTTOM_PX = 2;
const SCROLL_UP_TOLERANCE_PX = 1;
const EDGE_PX = 24;

/** Follows the newest output while the reader is at the end, and leaves a reader alone who has gone up. */
export function StickToBottomScroller({
  isProcessing = false,
  children,
}: {
  isProcessing?: boolean;
  children: ReactNode;
}) {
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const [nearBottom, setNearBottom] = useState(true);
  // Kept outside of React: they change with every scrolled pixel.
  const reading = useRef({
    follow: true,
    leftBottomOnce: false,
    lastTop: 0,
    isProcessing,
    /** The button of what the reader has opened last, until he scrolls up. */
    opened: undefined as Element | undefined,
  });

  function jump() {
    const element = scroller.current;
    if (!element) return;
    element.scrollTop = element.scrollHeight;
    reading.current.lastTop = element.scrollTop;
  }

  function scrollToBottom(smooth = false) {
    if (smooth) scroller.current?.scrollTo({ top: scroller.current.scrollHeight, behavior: "smooth" });
    else jump();
    reading.current.follow = true;
    setNearBottom(true);
  }

  function stopFollowing() {
    Object.assign(reading.current, { follow: false, leftBottomOnce: true, opened: undefined });
  }

  /** Brings what opens at the lower edge into sight while it grows, as far as its own line stays there. */
  function reveal(trigger: Element) {
    const element = scroller.current;
    const panel = document.getElementById(trigger.getAttribute("aria-controls") ?? "");
    if (!element || !panel) return;
    const view = element.getBoundingClientRect();
    const hidden = panel.getBoundingClientRect().bottom + EDGE_PX - view.bottom;
    const room = trigger.getBoundingClientRect().top - EDGE_PX - view.top;
    const top = Math.min(hidden, room);
    if (top > 0) element.scrollBy({ top });
  }

  function onScroll(isByHand: boolean) {
    const element = scroller.current;
    if (!element) return;
    const state = reading.current;
    const { scrollTop: top, scrollHeight, clientHeight } = element;
    const maxTop = Math.max(0, scrollHeight - clientHeight);
    const distance = maxTop - top;
    const upward = top < Math.min(state.lastTop, maxTop) - SCROLL_UP_TOLERANCE_PX;
    state.lastTop = top;
    if (upward && isByHand) stopFollowing();
    else if (distance <= AT_BOTTOM_PX) state.follow = true;
    // Text that has just come in is still out of sight, but will be followed.
    setNearBottom(distance <= NEAR_BOTTOM_PX || state.follow);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new turn brings the reader down again
  useLayoutEffect(() => {
    const wasProcessing = reading.current.isProcessing;
    reading.current.isProcessing = isProcessing;
    if (isProcessing && !wasProcessing) scrollToBottom();
  }, [isProcessing]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: reads its state when the size changes
  useLayoutEffect(() => {
    jump();
    if (!content.current || !scroller.current) return;
    let height = scroller.current.clientHeight;
    const observer = new ResizeObserver(() => {
      const { follow, isProcessing, leftBottomOnce, opened } = reading.current;
      // A panel below that opens or closes must not cover the end that the reader looks at.
      const room = scroller.current?.clientHeight ?? 0;
      const roomChanged = room !== height;
      height = room;
      if (follow && (isProcessing || !leftBottomOnce || roomChanged)) jump();
      else if (opened) reveal(opened);
    });
    observer.observe(content.current);
    observer.observe(scroller.current);
    return () => observer.disconnect();
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what it calls reads everything when it is called
  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const leaving = new AbortController();
    const { signal } = leaving;
    const isMovedByHand = watchHand(element, signal);
    element.addEventListener("scroll", () => onScroll(isMovedByHand()), { passive: true, signal });
    return () => leaving.abort();
  }, []);

  return (
    <div className="relative min-h-0 flex-1">
      <div
        ref={scroller}
        className="h-full overflow-y-auto [mask-image:linear-gradient(to_top,transparent,#000_20px)] [scrollbar-gutter:stable_both-edges]"
      >
        <div
          ref={content}
          className="mx-auto w-full max-w-[48rem] px-6 pt-6 pb-3"
          onClickCapture={(event) => {
            // Whoever opens something wants to read it where it stands.
            const trigger = (event.target as Element).closest("[aria-expanded]");
            if (!trigger) return;
            stopFollowing();
            if (trigger.ariaExpanded === "false") reading.current.opened = trigger;
          }}
        >
          {children}
        </div>
      </div>
      <IconButton
        icon={ArrowDown}
        label="Scroll to bottom"
        size="md"
        tooltip={false}
        tabIndex={nearBottom ? -1 : undefined}
        aria-hidden={nearBottom}
        className={classNames(
          "-translate-x-1/2 absolute bottom-3 left-1/2 rounded-full bg-popover text-foreground shadow-md transition-opacity",
          nearBottom && "pointer-events-none opacity-0",
        )}
        onClick={() => scrollToBottom(true)}
      />
    </div>
  );
}
