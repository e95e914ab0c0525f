import { Field } from "@base-ui/react/field";
import type { ComponentPropsWithRef } from "react";
import { classNames } from "./class-names.ts";
import { fieldBox } from "./text-input.tsx";

export interface TextareaProps extends Omit<ComponentPropsWithRef<"textarea">, "className" | "style"> {
  invalid?: boolean;
  onValueChange?: (value: string) => void;
  /** For the field's box; give it a height to stop it from growing */
  className?: string;
}

/** Several lines: grows with its text up to a third of the window, then scrolls. */
export function Textarea({
  rows = 3,
  invalid,
  onValueChange,
  className,
  value,
  defaultValue,
  ...rest
}: TextareaProps) {
  return (
    <span className={classNames(fieldBox, "items-stretch", className)}>
      <Field.Control
        render={<textarea {...rest} rows={rows} />}
        value={value as string | undefined}
        defaultValue={defaultValue as string | undefined}
        aria-invalid={invalid || rest["aria-invalid"]}
        onValueChange={onValueChange && ((text) => onValueChange(text))}
        className="field-sizing-content max-h-[33vh] w-full resize-none bg-transparent px-2.5 py-1.5 outline-none"
        style={{ minHeight: `calc(${rows} * 1lh + 12px)` }}
      />
    </span>
  );
}
