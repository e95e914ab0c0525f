/*
 * Draws its children unchanged and reports the phase once React has put them into the document.
 */
import { type ReactNode, useLayoutEffect } from "react";
import { type RenderPhase, reportRenderPhase } from "./log-boot-event.ts";

export function RenderPhaseMarker({ phase, children }: { phase: RenderPhase; children: ReactNode }) {
  useLayoutEffect(() => reportRenderPhase(phase), [phase]);
  return children;
}
