import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";

/** What stands where nothing is yet: an icon, what is missing, and how to get it. */
export function EmptyState({
  icon,
  title,
  description,
  className,
  children,
}: {
  icon?: IconSource;
  title: ReactNode;
  description?: ReactNode;
  className?: string;
  /** A button that leads on */
  children?: ReactNode;
}) {
  return (
    <div className={classNames("flex flex-col items-center justify-center px-4 py-5 text-center", className)}>
      {icon && <Icon of={icon} size={20} className="mb-2 text-muted-foreground" />}
      <p className="font-medium">{title}</p>
      {description && (
        <p className="mt-0.5 max-w-80 text-pretty text-muted-foreground text-xs leading-[18px]">
          {description}
        </p>
      )}
      {children && <div className="mt-3 flex gap-2">{children}</div>}
    </div>
  );
}
