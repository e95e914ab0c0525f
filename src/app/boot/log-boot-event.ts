import { renderPhaseEvent } from "#bridge/channels.ts";
import type { DesktopBridge } from "#bridge/desktop.ts";

/** Absent where the pages run in a plain browser. */
export const desktop = (globalThis as { desktop?: Partial<DesktopBridge> }).desktop;

/** Tells the desktop's log how far the page has come, so that a blank window can be explained from the log alone. */
export function logBootEvent(event: string, fields: Record<string, unknown> = {}): void {
  try {
    desktop?.log?.(event, {
      ...fields,
      rendererUptimeMs: performance.now(),
      rendererTimeOrigin: performance.timeOrigin,
      visibility: document.visibilityState,
    });
  } catch {
    // Nothing about the log may hold up the start.
  }
}

export type RenderPhase = "boot" | "app";

const reportedPhases = new Set<RenderPhase>();

/** Tells when a phase first stands in the document, and when it first had a chance to be painted. */
export function reportRenderPhase(phase: RenderPhase): void {
  if (reportedPhases.has(phase)) return;
  reportedPhases.add(phase);
  logBootEvent(renderPhaseEvent(phase));
  requestAnimationFrame(() =>
    requestAnimationFrame(() => logBootEvent(`renderer.${phase}.paintOpportunity`)),
  );
}
