/*
 * Draws the frame that set-up dialogs share and the small marks that go with it. The frame puts a
 * status badge beside the title, then stacks the steps, a scrolling body and the footer. With a
 * submit handler that whole stack becomes a form, so a submit button in the footer works for
 * fields in the body. The row of numbered steps is a separate component that a caller can pass in
 * as `steps`. Nothing here keeps state: status and position come from the caller.
 */
import { Check, Download } from "lucide-react";
import type { FormEvent, ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { Badge } from "#ui/badge.tsx";
import { classNames } from "#ui/class-names.ts";
import { Dialog, DialogFooter } from "#ui/dialog.tsx";
import { Icon } from "#ui/icon.tsx";
import type { PluginStatus } from "../plugins.ts";

/**
 * Translation keys, not texts; the badge looks them up in `harness-presentation`. The `Record`
 * type makes the compiler ask for a key as soon as `PluginStatus` gets a new value.
 */
export const PLUGIN_STATUS_KEYS: Record<PluginStatus, string> = {
  "not-installed": "plugin.status.notInstalled",
  "built-in": "plugin.status.builtIn",
  "needs-auth": "plugin.status.needsAuth",
  ready: "plugin.status.ready",
};

/** The frame of all set-up dialogs. */
export function PluginWizardDialog({
  open,
  onOpenChange,
  name,
  description,
  icon,
  status,
  steps,
  footer,
  onSubmit,
  contentClassName = "sm:max-w-[720px]",
  children,
}: {
  open: boolean;
  onOpenChange(open: boolean): void;
  name: string;
  description?: string;
  icon: ReactNode;
  status: PluginStatus;
  /** Between head and body: how far the set-up is. */
  steps?: ReactNode;
  /** Its buttons stand at the end; one with `mr-auto` goes to the other. */
  footer?: ReactNode;
  /** Makes a form of everything below the head. */
  onSubmit?(): void;
  /**
   * Takes the place of the default width and isn't added to it, so a caller that passes classes
   * must set a width too if it wants one.
   */
  contentClassName?: string;
  children: ReactNode;
}) {
  // The two are different elements to React: if `onSubmit` came or went while the dialog is open,
  // everything below the head would be mounted anew and lose its state.
  const Body = onSubmit ? "form" : "div";
  // Without `preventDefault` the browser would send the form itself and load the page again.
  // `noValidate` below turns off the browser's own checks, so they can't hold back a submit.
  function submit(event: FormEvent) {
    event.preventDefault();
    onSubmit?.();
  }
  // The body asks for a fixed height, so the dialog doesn't jump between steps; it may shrink in a
  // low window and then scrolls, while steps and footer stay in view.
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={name}
      titleAfter={<PluginStatusBadge status={status} />}
      description={description}
      tile={icon}
      className={contentClassName}
    >
      <Body
        className="mt-4 flex min-h-0 flex-col border-t"
        {...(onSubmit && { onSubmit: submit, noValidate: true })}
      >
        {steps}
        <div className="h-80 min-h-0 shrink overflow-y-auto px-5 py-4">{children}</div>
        {footer && <DialogFooter>{footer}</DialogFooter>}
      </Body>
    </Dialog>
  );
}

/**
 * Only `ready` gets the success tone; the other states are muted, and `not-installed` alone
 * carries an icon.
 */
export function PluginStatusBadge({ status }: { status: PluginStatus }) {
  const { t } = useTranslation("harness-presentation");
  return (
    <Badge
      tone={status === "ready" ? "success" : "muted"}
      icon={status === "not-installed" ? Download : undefined}
    >
      {t(PLUGIN_STATUS_KEYS[status])}
    </Badge>
  );
}

/** Where the user is on the way through a set-up. */
export function WizardSteps({
  steps,
  current,
}: {
  /**
   * `key` must differ from step to step, as React tells the list items apart by it.
   */
  steps: { key: string; label: string }[];
  /**
   * Counts from zero. A value equal to the number of steps marks them all as done.
   */
  current: number;
}) {
  return (
    <ol aria-label="steps" className="flex items-center gap-3 border-b px-5 py-3">
      {steps.map(({ key, label }, index) => {
        // With three steps and `current` 1 the states are done, active and pending, and the marks
        // show a check, 2 and 3.
        const state = index < current ? "done" : index === current ? "active" : "pending";
        // Every item but the last stretches and ends in a line, so three steps have two lines
        // between them and the last label closes the row.
        return (
          <li
            key={key}
            aria-current={state === "active" ? "step" : undefined}
            className={classNames("flex items-center gap-2", index < steps.length - 1 && "flex-1")}
          >
            <StepMark state={state} number={index + 1} />
            <span className={classNames("font-medium", state === "pending" && "text-muted-foreground")}>
              {label}
            </span>
            {index < steps.length - 1 && <span aria-hidden className="h-px min-w-4 flex-1 bg-border" />}
          </li>
        );
      })}
    </ol>
  );
}

/**
 * Shows the number, which counts from one, until the step is done; then a check replaces it.
 */
function StepMark({ state, number }: { state: "done" | "active" | "pending"; number: number }) {
  const looks = {
    done: "bg-success text-background",
    active: "bg-primary text-primary-foreground",
    pending: "bg-tint/8 text-muted-foreground",
  };
  return (
    <span
      data-state={state}
      className={classNames(
        "grid size-6 place-items-center rounded-full font-medium text-xs tabular-nums",
        looks[state],
      )}
    >
      {state === "done" ? <Icon of={Check} size={14} /> : number}
    </span>
  );
}
