/** How long a turn of the wheel or a key goes on moving the page. */
const GLIDE_MS = 400;

const KEYS_THAT_SCROLL = ["ArrowUp", "PageUp", "Home", " "];

/**
 * Tells a reader's scrolling from the page's own, which also moves when rows get their real size; no event says who did
 * it. Answers whether the reader may be moving the page at this moment.
 */
export function watchHand(scroller: HTMLElement, signal: AbortSignal): () => boolean {
  let movedAt = Number.NEGATIVE_INFINITY;
  let isHeld = false;
  const move = () => {
    movedAt = performance.now();
  };
  /** A scroll bar doesn't tell of its release, so the pointer counts as held until it is seen without a button. */
  const look = ({ buttons }: PointerEvent) => {
    if (!isHeld || buttons > 0) return;
    isHeld = false;
    move();
  };
  scroller.addEventListener("wheel", move, { passive: true, signal });
  scroller.addEventListener("touchmove", move, { passive: true, signal });
  scroller.addEventListener(
    "pointerdown",
    () => {
      isHeld = true;
    },
    { signal },
  );
  document.addEventListener("pointermove", look, { signal });
  document.addEventListener("pointerup", look, { signal });
  // Where nothing has the focus, keys scroll the page without reaching it.
  document.addEventListener("keydown", ({ key }) => KEYS_THAT_SCROLL.includes(key) && move(), { signal });
  return () => isHeld || performance.now() - movedAt < GLIDE_MS;
}
