import { Input as Base } from "@base-ui/react/input";
import type { ComponentPropsWithRef, ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";

export interface TextInputProps extends Omit<ComponentPropsWithRef<"input">, "size" | "className" | "style"> {
  /** 32 px in forms, 28 in bars and popups */
  size?: "md" | "sm";
  icon?: IconSource;
  /** A button or a unit at the end of the field */
  end?: ReactNode;
  invalid?: boolean;
  onValueChange?: (value: string) => void;
  /** For the field's box, not the text inside */
  className?: string;
}

/** One line of text. Inside a `Field` it takes label, hint and error from there. */
export function TextInput({
  size = "md",
  icon,
  end,
  invalid,
  onValueChange,
  className,
  value,
  defaultValue,
  ...rest
}: TextInputProps) {
  return (
    <span
      className={classNames(
        fieldBox,
        size === "md" ? "h-8 px-2.5" : "h-7 rounded-sm px-2",
        end && "pr-1.5",
        className,
      )}
    >
      {icon && <Icon of={icon} size={14} className="text-muted-foreground" />}
      <Base
        {...rest}
        value={value as string | undefined}
        defaultValue={defaultValue as string | undefined}
        aria-invalid={invalid || rest["aria-invalid"]}
        onValueChange={onValueChange && ((text) => onValueChange(text))}
        className="h-full min-w-0 flex-1 bg-transparent outline-none"
      />
      {end}
    </span>
  );
}

/** The box that every field shares: its hairline tells rest, hover, focus, error and disabled. */
export const fieldBox = classNames(
  "hover-fade flex w-full items-center gap-2 rounded-md bg-background text-foreground inset-ring inset-ring-input",
  "hover:inset-ring-[color-mix(in_oklab,var(--foreground)_28%,var(--background))]",
  "focus-within:inset-ring-ring focus-within:ring-3 focus-within:ring-ring/22 focus-within:hover:inset-ring-ring",
  "has-[[aria-invalid=true]]:inset-ring-destructive has-[[aria-invalid=true]]:focus-within:ring-destructive/22",
  "has-[:disabled]:pointer-events-none has-[:disabled]:opacity-45",
  "in-data-floating:bg-[color-mix(in_oklab,var(--background)_60%,var(--popover))]",
);
