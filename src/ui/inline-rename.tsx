import { useEffect, useRef } from "react";
import { classNames } from "./class-names.ts";

/** Takes a row's place while it gets a new name. Enter and leaving the field commit, Escape cancels. */
export function InlineRename({
  value,
  markedLetters = value.length,
  onValueChange,
  onCommit,
  onCancel,
  className,
  ...rest
}: {
  value: string;
  /** How many of its letters the first key replaces, for names with an ending that mostly stays */
  markedLetters?: number;
  onValueChange: (value: string) => void;
  onCommit: () => void;
  onCancel: () => void;
  "aria-label"?: string;
  className?: string;
}) {
  const input = useRef<HTMLInputElement>(null);
  const done = useRef(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is marked later is the user's matter
  useEffect(() => {
    input.current?.focus();
    input.current?.setSelectionRange(0, markedLetters);
  }, []);

  // The field disappears after either, and its disappearance must not count as leaving it.
  function finish(action: () => void) {
    if (done.current) return;
    done.current = true;
    action();
  }

  /** After a key, the row that takes the place again gets the focus. */
  function finishByKey(action: () => void) {
    const place = input.current?.parentElement;
    finish(action);
    requestAnimationFrame(() => {
      if (document.activeElement === document.body)
        place?.querySelector<HTMLElement>("button, a[href]")?.focus();
    });
  }

  return (
    <input
      {...rest}
      ref={input}
      value={value}
      onChange={(event) => onValueChange(event.currentTarget.value)}
      onBlur={() => finish(onCommit)}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.nativeEvent.isComposing) return;
        if (event.key === "Enter") {
          event.preventDefault();
          finishByKey(onCommit);
        } else if (event.key === "Escape") {
          event.preventDefault();
          finishByKey(onCancel);
        }
      }}
      className={classNames(
        "h-7 w-full min-w-0 rounded-sm bg-background px-2 outline-none inset-ring inset-ring-ring ring-3 ring-ring/22",
        className,
      )}
    />
  );
}
