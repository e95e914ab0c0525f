import { Field as Base } from "@base-ui/react/field";
import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";

/** A control with its label, hint and error. The control inside takes name, description and error mark from here. */
export function Field({
  label,
  required = false,
  hint,
  error,
  unit,
  inline = false,
  disabled,
  className,
  children,
}: {
  label: ReactNode;
  /** Adds a red " *"; checking is the form's business */
  required?: boolean;
  hint?: ReactNode;
  /** Says what is wrong under the control, in place of the hint */
  error?: ReactNode;
  /** A short text behind the control, for example "in tokens" */
  unit?: ReactNode;
  /** Label and control on one line */
  inline?: boolean;
  disabled?: boolean;
  className?: string;
  children: ReactNode;
}) {
  return (
    <Base.Root
      invalid={Boolean(error)}
      disabled={disabled}
      className={classNames("flex min-w-0 flex-col gap-1.5", className)}
    >
      <div className={inline ? "flex items-center gap-4" : "contents"}>
        <Base.Label className={classNames("w-fit font-medium leading-[18px]", inline && "flex-1")}>
          {label}
          {required && (
            <span aria-hidden className="text-destructive">
              {" *"}
            </span>
          )}
        </Base.Label>
        <div className={unit ? "flex items-center gap-2" : "contents"}>
          {children}
          {unit && <span className="shrink-0 text-muted-foreground">{unit}</span>}
        </div>
      </div>
      {error ? (
        <Base.Error match className="text-destructive text-xs">
          {error}
        </Base.Error>
      ) : (
        hint && <Base.Description className="text-muted-foreground text-xs">{hint}</Base.Description>
      )}
    </Base.Root>
  );
}
