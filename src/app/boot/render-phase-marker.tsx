import { type ReactNode, useLayoutEffect } from "react";
import { logBootEvent } from "./log-boot-event.ts";

const reported = new Set<string>();

/** Reports the first time that a phase stands in the document, and the first chance to see it painted. */
export function RenderPhaseMarker({ phase, children }: { phase: "boot" | "app"; children: ReactNode }) {
  useLayoutEffect(() => {
    if (reported.has(phase)) return;
    reported.add(phase);
    logBootEvent(`renderer.${phase}.commit`);
    requestAnimationFrame(() =>
      requestAnimationFrame(() => logBootEvent(`renderer.${phase}.paintOpportunity`)),
    );
  }, [phase]);
  return children;
}
