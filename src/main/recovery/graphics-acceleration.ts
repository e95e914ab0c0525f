/** Whether the machine's graphics hardware draws the windows. */
import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { IpcChannels } from "#bridge/channels.ts";
import { resolveOrvekDir } from "#harness/data-folder.ts";
import type { ShellApp, ShellWindows } from "#shell/port.ts";
import { desktopSettingsFile, readDesktopSettings, writeDesktopSettings } from "../desktop-settings.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";

/** Earlier versions kept the setting in the names of two empty files. */
const disableGpuMarkerFile = join(resolveOrvekDir(), "disable-gpu");
const enableGpuMarkerFile = join(resolveOrvekDir(), "enable-gpu");

/**
 * Without a stored choice, acceleration is on.
 */
export function resolveGpuAccelerationEnabled(stored: boolean | undefined): boolean {
  return stored ?? true;
}

/** Before the shell starts: the setting holds for the whole run. Answers whether the hardware is in use. */
export function applyGpuSetting(app: ShellApp): boolean {
  // Must precede the read below, or a choice that only the marker files hold would be missed in
  // this run.
  moveLegacyMarkers();
  const { gpuAcceleration } = readDesktopSettings();
  const isEnabled = resolveGpuAccelerationEnabled(gpuAcceleration);
  if (!isEnabled) {
    app.disableHardwareAcceleration();
    appendDesktopLog("gpu.hardware-acceleration.disabled", {
      setting: gpuAcceleration ?? null,
      settingsFile: desktopSettingsFile,
    });
  }
  return isEnabled;
}

export function registerGpuIpc(windows: ShellWindows): void {
  // Answers what is stored, which after a change differs from what this run uses.
  windows.handle(IpcChannels.GetGpuAcceleration, () =>
    resolveGpuAccelerationEnabled(readDesktopSettings().gpuAcceleration),
  );
  windows.handle(IpcChannels.SetGpuAcceleration, (_window, enabled: unknown) => {
    // Only stored here; applyGpuSetting acts on it at the next start.
    writeDesktopSettings({ gpuAcceleration: Boolean(enabled) });
    appendDesktopLog("gpu.setting.changed", { enabled: Boolean(enabled) });
  });
}

/**
 * Disable wins if both files exist. Without either the answer is undefined and not false, since
 * false would switch acceleration off for everyone who never chose.
 */
export function migrateLegacyGpuMarkers(hasDisable: boolean, hasEnable: boolean): boolean | undefined {
  if (hasDisable) return false;
  return hasEnable || undefined;
}

function moveLegacyMarkers(): void {
  const legacyGpuSetting = migrateLegacyGpuMarkers(
    existsSync(disableGpuMarkerFile),
    existsSync(enableGpuMarkerFile),
  );
  if (legacyGpuSetting === undefined) return;
  // A setting already stored is newer than the markers and stays; they are then just removed.
  if (readDesktopSettings().gpuAcceleration === undefined) {
    writeDesktopSettings({ gpuAcceleration: legacyGpuSetting });
  }
  // Removed after the write, so if that throws, the markers are still there for the next start.
  // Often only one of the two exists, hence "force".
  for (const marker of [disableGpuMarkerFile, enableGpuMarkerFile]) rmSync(marker, { force: true });
  appendDesktopLog("gpu.markers.migrated", { settingsFile: desktopSettingsFile, legacyGpuSetting });
}
