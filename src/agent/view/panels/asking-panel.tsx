import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useRef } from "react";
import { classNames } from "#ui/class-names.ts";
import { useJustArrived } from "#ui/just-arrived.ts";
import { layerIsOpen, pageKeyIsFree, startsTyping, takesText } from "#ui/page-keys.ts";

/** Hands that have rested this long aren't in the middle of a sentence. */
const QUIET_MS = 1000;

/** The field for the next prompt, of whatever kind, as far as somebody who asks beside it must know. */
export interface PromptField {
  /** Moves the focus before it returns, so that the key press that is under way goes there. */
  focus(): void;
  isEmpty(): boolean;
  contains(element: Element): boolean;
}

interface AskingPanelProps {
  label: string;
  /** What is asked, for those who hear the page. */
  spoken: string;
  field: PromptField;
  /** Heard only while the panel has the focus. */
  keys: Record<string, (() => void) | undefined>;
  className: string;
  children: ReactNode;
}

/**
 * The frame of whatever an agent asks while the user may be writing the next prompt: nobody answers it with a key or click that
 * was meant for something else. It takes the focus only from hands that rest, and gives each letter back to the field.
 */
export function AskingPanel({ label, spoken, field, keys, className, children }: AskingPanelProps) {
  const panel = useRef<HTMLElement>(null);
  const hasJustArrived = useJustArrived(true, false);
  useFocusOnceQuiet(panel, field);

  function hearKey(event: KeyboardEvent) {
    if (!pageKeyIsFree(event.nativeEvent)) return;
    if (startsTyping(event.nativeEvent)) return field.focus();
    const action = !event.metaKey && !event.ctrlKey && !event.altKey && keys[event.key];
    if (!action) return;
    // The answer moves the focus to the field, which would take the same Enter as a line break.
    event.preventDefault();
    action();
  }

  return (
    <>
      <p role="alert" className="sr-only">
        {spoken}
      </p>
      <section
        ref={panel}
        aria-label={label}
        tabIndex={-1}
        inert={hasJustArrived}
        className={classNames(
          "group/asking mb-2 rounded-3xl bg-popover shadow-md outline-none focus:ring focus:ring-ring",
          className,
        )}
        onKeyDown={hearKey}
      >
        {children}
      </section>
    </>
  );
}

function useFocusOnceQuiet(panel: RefObject<HTMLElement | null>, field: PromptField): void {
  useEffect(() => {
    const done = new AbortController();
    let timer: ReturnType<typeof setTimeout>;
    function waitForQuiet() {
      clearTimeout(timer);
      timer = setTimeout(takeFocus, QUIET_MS);
    }
    function takeFocus() {
      const holder = document.activeElement;
      const isNeededElsewhere = holder && takesText(holder) && !field.contains(holder);
      if (isNeededElsewhere || !field.isEmpty() || layerIsOpen()) return;
      const target = panel.current?.querySelector<HTMLElement>(ANSWER) ?? panel.current;
      target?.focus();
      // A busy window may take longer than this to let anybody in.
      if (document.activeElement === target) done.abort();
      else waitForQuiet();
    }
    const options = { capture: true, signal: done.signal };
    document.addEventListener("keydown", waitForQuiet, options);
    // Whoever uses the mouse has chosen the place of the focus.
    document.addEventListener("pointerdown", () => done.abort(), options);
    done.signal.addEventListener("abort", () => clearTimeout(timer));
    waitForQuiet();
    return () => done.abort();
  }, [panel, field]);
}

/** Marks what can be chosen as an answer. */
export const ANSWER = "[data-answer]:enabled";
