import { useEffect, useState } from "react";
import type { DesktopUpdater, UpdaterState } from "#bridge/desktop.ts";

/** The state that the host has told last; undefined before the first. */
export function useUpdaterState(updater: DesktopUpdater | undefined): UpdaterState | undefined {
  const [state, setState] = useState<UpdaterState>();
  useEffect(() => updater?.onEvent(setState), [updater]);
  return state;
}

/** Whether the user can only get the new version by hand. */
export function isManualOnly(state: UpdaterState | undefined): boolean {
  return state?.status === "error" && (state.code === "mac-unsigned" || state.code === "read-only");
}

/** The site learns nothing of the program, and gets no hold of its window. */
export function openDownloadPage({ downloadPageUrl }: DesktopUpdater): void {
  window.open(downloadPageUrl, "_blank", "noopener,noreferrer");
}

const KIB = 1024;
const MIB = KIB * KIB;

export function formatUpdateBytes(bytes: number): string {
  return bytes >= MIB ? `${(bytes / MIB).toFixed(1)} MB` : `${(bytes / KIB).toFixed(1)} KB`;
}

export function formatUpdateSpeed(bytesPerSecond: number): string {
  return `${formatUpdateBytes(bytesPerSecond)}/s`;
}
