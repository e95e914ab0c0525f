import profile from "../../../release-profile.json" with { type: "json" };

/** What a release restricts about a plug-in. */
export interface PluginPolicy {
  hidden?: boolean;
  /** Wins over an address that the user enters or the plug-in reports. */
  fixedBackendBaseUrl?: string;
}

export interface ReleaseFeatures {
  showAgentSetting: boolean;
  pluginPolicies: Record<string, PluginPolicy>;
  autoUpdate: boolean;
}

export function normalizeReleaseFeatures(features: Record<string, unknown> = {}): ReleaseFeatures {
  return {
    showAgentSetting: features.showAgentSetting === true,
    pluginPolicies: (features.pluginPolicies ?? {}) as ReleaseFeatures["pluginPolicies"],
    autoUpdate: features.autoUpdate !== false,
  };
}

export const RELEASE_FEATURES = normalizeReleaseFeatures(profile.features);
