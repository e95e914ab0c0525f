import { classNames } from "./class-names.ts";

/** The keys that do the same, as a picture: names of buttons stay exact because assistive technology skips it. */
export function KeyHint({ keys, className }: { keys: readonly string[]; className?: string }) {
  return (
    <span aria-hidden className={classNames("inline-flex shrink-0 gap-0.5", className)}>
      {keys.map((key) => (
        <kbd
          key={key}
          className="min-w-4 rounded-[4px] bg-current/10 px-1 text-center font-medium font-sans text-2xs text-current/75"
        >
          {key}
        </kbd>
      ))}
    </span>
  );
}
