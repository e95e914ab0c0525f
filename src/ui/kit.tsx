import type { ReactNode } from "react";
import { QuestionHost } from "./alert-dialog.tsx";
import { type KitTexts, KitTextsProvider } from "./kit-texts.tsx";
import { ToastHost } from "./toast.tsx";
import { TooltipHost } from "./tooltip.tsx";
import { TruncatedTextTooltip } from "./truncated-text.tsx";

/** Stands once around everything: gives the controls their few words and tooltips, toasts and questions a place. */
export function Kit({ texts, children }: { texts: KitTexts; children: ReactNode }) {
  return (
    <KitTextsProvider texts={texts}>
      {/* What floats lies above everything inside, whatever a screen stacks. */}
      <div className="isolate h-dvh">{children}</div>
      <TooltipHost />
      <TruncatedTextTooltip />
      <QuestionHost />
      <ToastHost />
    </KitTextsProvider>
  );
}
