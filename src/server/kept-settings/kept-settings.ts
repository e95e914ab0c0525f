import { isSettingsFileDamaged, readSettingsFile, updateSettingsFile } from "#settings-file/settings-file.ts";
import type { SettingsCopy } from "./store.ts";

export type KeptSettings = ReturnType<typeof createKeptSettings>;

/**
 * The service's own keys in the settings file, which the desktop host writes too. A copy of them outlives whatever
 * happens to that file: what it has lost is read from the copy, and is back in it after the next change.
 */
export function createKeptSettings(file: string, copy: SettingsCopy) {
  // The user may have changed the file by hand since the last run.
  const present = readSettingsFile(file);
  for (const key of Object.keys(copy.all())) {
    if (Object.hasOwn(present, key)) copy.keep(key, present[key]);
  }

  return {
    read(key: string): unknown {
      const settings = readSettingsFile(file);
      return Object.hasOwn(settings, key) ? settings[key] : copy.all()[key];
    },

    /** Where the file lies, if it can't be read. */
    damagedFile: () => (isSettingsFileDamaged(file) ? file : undefined),

    write(key: string, value: unknown): void {
      updateSettingsFile(file, (settings) => ({ ...copy.all(), ...settings, [key]: value }));
      copy.keep(key, value);
    },
  };
}
