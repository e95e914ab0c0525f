import { Toast as Base } from "@base-ui/react/toast";
import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from "lucide-react";
import type { ReactNode } from "react";
import { Button } from "./button.tsx";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";
import { IconButton } from "./icon-button.tsx";
import { useKitTexts } from "./kit-texts.tsx";
import { TEXT_TONES, type Tone } from "./tone.ts";

type Kind = "success" | "error" | "info" | "warning";

export interface ToastOptions {
  description?: ReactNode;
  /** Of two toasts with the same id, the later replaces the earlier */
  id?: string;
  /** How long it stays; 0 keeps it until it is closed */
  durationMs?: number;
  action?: { label: string; onClick: () => void };
}

const manager = Base.createToastManager();
const DURATIONS_MS: Record<Kind, number> = { success: 4000, info: 5000, warning: 7000, error: 8000 };

/** Tells the user something, from anywhere. Each function returns the toast's id for `toast.close`. */
export const toast = {
  success: (title: ReactNode, options?: ToastOptions) => show("success", title, options),
  error: (title: ReactNode, options?: ToastOptions) => show("error", title, options),
  info: (title: ReactNode, options?: ToastOptions) => show("info", title, options),
  warning: (title: ReactNode, options?: ToastOptions) => show("warning", title, options),
  close: (id: string) => manager.close(id),
};

function show(
  kind: Kind,
  title: ReactNode,
  { description, id, durationMs, action }: ToastOptions = {},
): string {
  return manager.add({
    id,
    title,
    description,
    type: kind,
    timeout: durationMs ?? DURATIONS_MS[kind],
    actionProps: action && { children: action.label, onClick: action.onClick },
  });
}

const LOOKS: Record<Kind, { icon: IconSource; tone: Tone }> = {
  success: { icon: CircleCheck, tone: "success" },
  error: { icon: CircleAlert, tone: "destructive" },
  info: { icon: Info, tone: "info" },
  warning: { icon: TriangleAlert, tone: "warning" },
};

// The library makes dialogs of them, which they are not: they tell something and ask for nothing.
const STATUS = { role: "status", tabIndex: undefined, "aria-modal": undefined };
const ALERT = { ...STATUS, role: "alert" };

/** Where the toasts appear, above everything else; `Kit` places it. */
export function ToastHost() {
  const texts = useKitTexts();
  return (
    <Base.Provider toastManager={manager} limit={5}>
      <Base.Portal>
        <Base.Viewport
          aria-label={texts.notifications}
          // The newest comes last and below, so that the one being read stays where it is.
          className="-translate-x-1/2 pointer-events-none fixed top-5 left-1/2 z-70 flex w-[22.5rem] max-w-[calc(100vw-2rem)] flex-col-reverse gap-2 outline-none"
        >
          <ToastList />
        </Base.Viewport>
      </Base.Portal>
    </Base.Provider>
  );
}

function ToastList() {
  const { toasts } = Base.useToastManager();
  const texts = useKitTexts();
  return toasts.map((entry) => {
    const look = LOOKS[(entry.type as Kind) ?? "info"];
    return (
      <Base.Root
        key={entry.id}
        toast={entry}
        // No swiping: an error's text can be selected and copied.
        swipeDirection={[]}
        {...(entry.type === "error" ? ALERT : STATUS)}
        className={classNames(
          "pointer-events-auto rounded-xl bg-popover text-foreground shadow-md",
          "transition-[opacity,translate] duration-180 ease-settle",
          "data-starting-style:-translate-y-3 data-starting-style:opacity-0",
          "data-ending-style:-translate-y-2 data-limited:hidden data-ending-style:opacity-0",
        )}
      >
        <Base.Content className="flex gap-2.5 py-3 pr-2.5 pl-3.5">
          <Icon of={look.icon} className={classNames("mt-0.5", TEXT_TONES[look.tone])} />
          <div className="min-w-0 flex-1 wrap-anywhere">
            <Base.Title render={<p />} className="font-medium" />
            <Base.Description className="whitespace-pre-line text-muted-foreground text-xs leading-[18px]" />
            {entry.actionProps && (
              <Base.Action className="mt-1" render={<Button variant="link" size="xs" />} />
            )}
          </div>
          <Base.Close
            aria-hidden={undefined}
            // A click on it leaves the focus where the user works.
            onMouseDown={(event) => event.preventDefault()}
            render={<IconButton icon={X} label={texts.close} tooltip={false} size="2xs" />}
          />
        </Base.Content>
      </Base.Root>
    );
  });
}
