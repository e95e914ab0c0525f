import { Tabs as Base } from "@base-ui/react/tabs";
import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";

/**
 * Tabs with their panels. Where choosing a tab leads to another page, give `value` and navigate in `onValueChange`:
 * the tabs show `value` and never switch by themselves.
 */
export function Tabs<Value extends string>({
  value,
  defaultValue,
  onValueChange,
  className,
  children,
}: {
  value?: Value;
  defaultValue?: Value;
  onValueChange?: (value: Value) => void;
  className?: string;
  /** One `TabList` and a `TabPanel` for each tab */
  children: ReactNode;
}) {
  return (
    <Base.Root
      value={value}
      defaultValue={defaultValue}
      onValueChange={onValueChange && ((next) => onValueChange(next as Value))}
      className={classNames("flex min-h-0 flex-col", className)}
    >
      {children}
    </Base.Root>
  );
}

export interface TabChoice<Value extends string> {
  value: Value;
  label: ReactNode;
  icon?: IconSource;
  disabled?: boolean;
}

export function TabList<Value extends string>({
  tabs,
  look = "line",
  end,
  className,
  ...rest
}: {
  tabs: readonly TabChoice<Value>[];
  /** `line` for parts of a page, `title` for the heading of a page, `pill` for a choice inside a dialog */
  look?: "line" | "title" | "pill";
  /** What stands at the end of the same line, for example a search field */
  end?: ReactNode;
  "aria-label"?: string;
  className?: string;
}) {
  const style = LOOKS[look];
  const list = (
    <Base.List {...rest} className={classNames("flex shrink-0", style.list, !end && className)}>
      {tabs.map((tab) => (
        <Base.Tab
          key={tab.value}
          value={tab.value}
          disabled={tab.disabled}
          className={classNames(
            "hover-fade inline-flex shrink-0 select-none items-center gap-1.5 whitespace-nowrap font-medium text-muted-foreground",
            "hover:text-foreground data-active:text-foreground data-disabled:pointer-events-none data-disabled:opacity-45",
            style.tab,
          )}
        >
          {tab.icon && <Icon of={tab.icon} size={14} />}
          {tab.label}
        </Base.Tab>
      ))}
    </Base.List>
  );
  if (!end) return list;
  return (
    <div
      className={classNames(
        "flex items-end justify-between gap-4",
        // The same line as the list's own, which it goes on.
        look === "line" && "shadow-[inset_0_-1px_var(--border)]",
        className,
      )}
    >
      {list}
      {end}
    </div>
  );
}

const LOOKS = {
  line: {
    list: "gap-5 shadow-[inset_0_-1px_var(--border)]",
    tab: "h-9 rounded-t-xs data-active:shadow-[inset_0_-2px_var(--foreground)]",
  },
  title: {
    list: "gap-4",
    tab: "rounded-xs font-semibold text-2xl tracking-[-0.014em]",
  },
  pill: {
    list: "w-fit rounded-[8px] bg-tint/6 p-0.5",
    tab: "h-7 rounded-sm px-3 data-active:bg-card data-active:shadow-sm data-active:ring data-active:ring-tint/7 dark:data-active:bg-accent",
  },
};

export function TabPanel({
  value,
  keepMounted = false,
  className,
  children,
}: {
  value: string;
  /** Keeps what is inside alive while another tab shows */
  keepMounted?: boolean;
  className?: string;
  children: ReactNode;
}) {
  return (
    <Base.Panel
      value={value}
      keepMounted={keepMounted}
      className={classNames("min-h-0 outline-none", className)}
    >
      {children}
    </Base.Panel>
  );
}
