import { ChevronDown } from "lucide-react";
import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";
import { useKitTexts } from "./kit-texts.tsx";

interface HeaderProps {
  label: ReactNode;
  collapsed?: boolean;
  /** Without it the section cannot be folded */
  onToggle?: () => void;
  /** Buttons at the end; a click on them never folds */
  actions?: ReactNode;
  className?: string;
}

/** The head of a group of rows. A click anywhere on it folds the group, and so does the small arrow. */
export function SectionHeader({ label, collapsed = false, onToggle, actions, className }: HeaderProps) {
  const texts = useKitTexts();
  return (
    <div
      className={classNames(
        "group/header relative flex h-7 shrink-0 items-center gap-1 px-2 font-medium text-muted-foreground text-xs",
        className,
      )}
    >
      {/* The arrow's button covers the whole header, so there is one thing to press and one to hear. */}
      <span className={classNames("min-w-0 truncate", onToggle && "group-hover/header:text-foreground")}>
        {label}
      </span>
      {onToggle && (
        <button
          type="button"
          data-face
          aria-expanded={!collapsed}
          aria-label={collapsed ? texts.expand : texts.collapse}
          onClick={onToggle}
          className="grid size-4 place-items-center rounded-[4px] after:absolute after:inset-0 group-hover/header:text-foreground"
        >
          <Icon
            of={ChevronDown}
            size={12}
            className={classNames("transition-[rotate] duration-200", collapsed && "-rotate-90")}
          />
        </button>
      )}
      {actions && <span className="-mr-1 relative z-1 ml-auto flex items-center gap-0.5">{actions}</span>}
    </div>
  );
}

export function CollapsibleSection({
  grow = false,
  className,
  children,
  ...header
}: HeaderProps & {
  /** Takes the free height of the column while open */
  grow?: boolean;
  children: ReactNode;
}) {
  return (
    <section
      className={classNames(
        "flex min-h-0 flex-col",
        grow && !header.collapsed ? "flex-1" : "shrink-0",
        className,
      )}
    >
      <SectionHeader {...header} />
      {!header.collapsed && <div className="flex min-h-0 flex-1 flex-col">{children}</div>}
    </section>
  );
}
