/*
 * Shows `content` in a floating panel above the element passed as `children`, which becomes the
 * trigger itself. No open state is held here: Base UI opens and closes the card using the two
 * delays below.
 */
import { PreviewCard as Base } from "@base-ui/react/preview-card";
import type { ReactElement, ReactNode } from "react";

const OPEN_DELAY_MS = 400;
/**
 * Leaves time to cross the 6 pixel gap between trigger and panel.
 */
const CLOSE_DELAY_MS = 120;

/** More about the link on which the pointer rests, to be read where it stands */
export function PreviewCard({ content, children }: { content: ReactNode; children: ReactElement }) {
  return (
    <Base.Root>
      <Base.Trigger delay={OPEN_DELAY_MS} closeDelay={CLOSE_DELAY_MS} render={children} />
      <Base.Portal>
        <Base.Positioner side="top" align="start" sideOffset={6} collisionPadding={8} className="z-50">
          <Base.Popup
            data-floating
            className="pop-motion max-h-64 w-80 overflow-y-auto rounded-lg bg-popover p-3 text-foreground shadow-md outline-none wrap-anywhere"
          >
            {content}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
