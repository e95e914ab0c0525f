import { classNames } from "./class-names.ts";

/** What a switch looks like. It does nothing by itself: `Switch` and menu entries draw it. */
export function SwitchMark({ checked }: { checked: boolean }) {
  return (
    <span
      aria-hidden
      className={classNames(
        "block h-4 w-7 shrink-0 rounded-full p-0.5 transition-colors duration-120",
        checked ? "bg-primary" : "bg-[color-mix(in_oklab,var(--foreground)_24%,var(--background))]",
      )}
    >
      <span
        className={classNames(
          "block size-3 rounded-full shadow-[0_1px_2px_oklch(0_0_0/25%)] transition-[translate,background-color] duration-120",
          checked ? "translate-x-3 bg-primary-foreground" : "bg-[oklch(1_0_0)]",
        )}
      />
    </span>
  );
}
