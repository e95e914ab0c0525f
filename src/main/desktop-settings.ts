/** The host's own settings. They live in the file in which the service keeps its own, and leave those alone. */
import { orvekPaths, resolveOrvekDir } from "#harness/data-folder.ts";
import { readSettingsFile, type Settings, updateSettingsFile } from "#settings-file/settings-file.ts";
import { RELEASE_PROFILE } from "./build.ts";

/** All but the last two are on until they are false. */
export interface DesktopSettings {
  autoUpdate?: boolean;
  gpuAcceleration?: boolean;
  notifyWaitingApproval?: boolean;
  notifyConversationDone?: boolean;
  /** Downloaded, and not yet installed. */
  pendingUpdateVersion?: string;
  /** The system refused to install it; it's not offered again. */
  uninstallableUpdateVersion?: string;
}

/** Each edition of the program has updates of its own, so these are kept for each apart. */
const UPDATE_STATE_FIELDS = ["pendingUpdateVersion", "uninstallableUpdateVersion"] as const;
const PROFILE_UPDATE_STATE_KEY = "releaseUpdateState";

export const desktopSettingsFile = orvekPaths(resolveOrvekDir()).registryFile;

export function readDesktopSettings(): DesktopSettings {
  const settings = readSettingsFile(desktopSettingsFile);
  const ofProfile = recordOf(recordOf(settings[PROFILE_UPDATE_STATE_KEY])[RELEASE_PROFILE]);
  for (const field of UPDATE_STATE_FIELDS) {
    delete settings[field];
    if (typeof ofProfile[field] === "string") settings[field] = ofProfile[field];
  }
  return settings;
}

/** Changes what the patch names; a member without a value is removed. */
export function writeDesktopSettings(patch: DesktopSettings): void {
  const isUpdateState = ([name]: [string, unknown]) => UPDATE_STATE_FIELDS.some((field) => field === name);
  const members = Object.entries(patch);
  const ofProfile = Object.fromEntries(members.filter(isUpdateState));
  const ofAll = Object.fromEntries(members.filter((member) => !isUpdateState(member)));
  updateSettingsFile(desktopSettingsFile, (settings) => {
    const profiles = recordOf(settings[PROFILE_UPDATE_STATE_KEY]);
    return {
      ...settings,
      ...ofAll,
      [PROFILE_UPDATE_STATE_KEY]: {
        ...profiles,
        [RELEASE_PROFILE]: { ...recordOf(profiles[RELEASE_PROFILE]), ...ofProfile },
      },
    };
  });
}

function recordOf(value: unknown): Settings {
  return typeof value === "object" && value !== null ? (value as Settings) : {};
}
