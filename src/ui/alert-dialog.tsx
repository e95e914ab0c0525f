import { AlertDialog as Base } from "@base-ui/react/alert-dialog";
import { type ReactNode, useRef, useState, useSyncExternalStore } from "react";
import { Button } from "./button.tsx";
import { classNames } from "./class-names.ts";
import { dialogPanel, dialogPlace, overlay } from "./dialog.tsx";
import { useKitTexts } from "./kit-texts.tsx";

export interface AlertDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: ReactNode;
  description?: ReactNode;
  /** Otherwise the kit's word for "Confirm" */
  confirmLabel?: string;
  /** Otherwise the kit's word for "Cancel"; `null` leaves only the one button */
  cancelLabel?: string | null;
  /** What is confirmed deletes or ends something */
  destructive?: boolean;
  /** What is confirmed wants to be read first: a key that was meant for something else must not do it */
  careful?: boolean;
  /** May take its time, and closes the dialog when done. Answer `false` after a failure: then it stays open. */
  onConfirm: () => unknown;
  /** Who gets the focus afterwards: an element, whoever had it before (true), or whoever has taken it (false) */
  finalFocus?: () => HTMLElement | boolean;
  children?: ReactNode;
}

/** A question that has to be answered; a click beside it does not close it. */
export function AlertDialog({
  open,
  onOpenChange,
  title,
  description,
  confirmLabel,
  cancelLabel,
  destructive = false,
  careful = destructive,
  onConfirm,
  finalFocus,
  children,
}: AlertDialogProps) {
  const texts = useKitTexts();
  const [busy, setBusy] = useState(false);
  const confirmButton = useRef<HTMLButtonElement>(null);

  async function confirm() {
    setBusy(true);
    try {
      if ((await onConfirm()) !== false) onOpenChange(false);
    } finally {
      setBusy(false);
    }
  }

  return (
    <Base.Root open={open} onOpenChange={(next, details) => (busy ? details.cancel() : onOpenChange(next))}>
      <Base.Portal>
        <Base.Backdrop className={overlay} />
        <Base.Viewport className={dialogPlace}>
          <Base.Popup
            data-floating
            initialFocus={careful ? undefined : confirmButton}
            finalFocus={finalFocus}
            className={classNames(dialogPanel, "max-w-[26rem] overflow-y-auto p-5")}
          >
            <Base.Title className="font-semibold text-lg tracking-[-0.006em] wrap-anywhere">
              {title}
            </Base.Title>
            {description && (
              <Base.Description className="mt-1 whitespace-pre-line text-muted-foreground wrap-anywhere">
                {description}
              </Base.Description>
            )}
            {children}
            <div className="mt-5 flex justify-end gap-2">
              {cancelLabel !== null && (
                <Base.Close render={<Button disabled={busy}>{cancelLabel ?? texts.cancel}</Button>} />
              )}
              <Button
                ref={confirmButton}
                variant={destructive ? "destructive-solid" : "primary"}
                busy={busy}
                onClick={confirm}
              >
                {confirmLabel ?? texts.confirm}
              </Button>
            </div>
          </Base.Popup>
        </Base.Viewport>
      </Base.Portal>
    </Base.Root>
  );
}

export type Question = Pick<
  AlertDialogProps,
  "title" | "description" | "confirmLabel" | "cancelLabel" | "destructive" | "careful" | "finalFocus"
>;

interface Asked extends Question {
  id: number;
  open: boolean;
  answer: (confirmed: boolean) => void;
}

let asked: Asked[] = [];
let lastId = 0;
const listeners = new Set<() => void>();

/** Asks from anywhere, also from plain functions and over an open dialog. Answers whether the user confirmed. */
export function askToConfirm(question: Question): Promise<boolean> {
  return new Promise((resolve) => {
    lastId += 1;
    change([...asked, { ...question, id: lastId, open: true, answer: resolve }]);
  });
}

/** Shows the questions of `askToConfirm`; `Kit` places it. */
export function QuestionHost() {
  const questions = useSyncExternalStore(listen, () => asked);
  return questions.map(({ id, open, answer, ...question }) => (
    <AlertDialog
      key={id}
      {...question}
      open={open}
      onConfirm={() => answer(true)}
      onOpenChange={() => {
        answer(false); // after a confirmation this no longer counts
        change(asked.map((entry) => (entry.id === id ? { ...entry, open: false } : entry)));
        setTimeout(() => change(asked.filter((entry) => entry.id !== id)), CLOSING_MS);
      }}
    />
  ));
}

// Longer than the closing animation, which would otherwise be cut off.
const CLOSING_MS = 400;

function listen(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function change(next: Asked[]): void {
  asked = next;
  for (const listener of listeners) listener();
}
