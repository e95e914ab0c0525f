import { Field } from "@base-ui/react/field";
import type { ReactNode } from "react";
import { Card } from "./card.tsx";
import { classNames } from "./class-names.ts";

/** A headed card of `SettingRow`s */
export function SettingSection({
  title,
  className,
  children,
}: {
  title?: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  return (
    <section className={classNames("flex flex-col gap-2", className)}>
      {title && <h2 className="font-medium text-muted-foreground text-xs">{title}</h2>}
      <Card className="divide-y">{children}</Card>
    </section>
  );
}

/** One setting: what it is on the left, its control on the right. The control takes its name from the title. */
export function SettingRow({
  title,
  description,
  className,
  children,
}: {
  title: ReactNode;
  description?: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  return (
    <Field.Root className={classNames("flex min-h-14 items-center gap-6 px-4 py-2.5", className)}>
      <div className="min-w-0 flex-1">
        <Field.Label className="font-medium">{title}</Field.Label>
        {description && (
          <Field.Description className="text-pretty text-muted-foreground text-xs leading-[18px]">
            {description}
          </Field.Description>
        )}
      </div>
      {children}
    </Field.Root>
  );
}
