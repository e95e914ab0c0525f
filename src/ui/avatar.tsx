import { UserRound } from "lucide-react";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";

/** The first letter of a name, or a figure where there is none */
export function Avatar({ name, className }: { name: string; className?: string }) {
  const [initial] = name.trim();
  return (
    <span
      aria-hidden
      className={classNames(
        "grid size-6 shrink-0 place-items-center rounded-full bg-foreground font-semibold text-2xs text-background",
        className,
      )}
    >
      {initial ? initial.toUpperCase() : <Icon of={UserRound} size={14} />}
    </span>
  );
}
