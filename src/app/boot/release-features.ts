/*
 * Turns the features of the release profile into typed values once, when the module loads.
 */
import type { PluginPolicy } from "#service-client/app-config.tsx";
import profile from "../../../release-profile.json" with { type: "json" };

export interface ReleaseFeatures {
  showAgentSetting: boolean;
  pluginPolicies: Record<string, PluginPolicy>;
  autoUpdate: boolean;
}

/**
 * The defaults differ: the agent setting needs an exact `true`, while updates stay on unless
 * exactly `false`. No features at all give false, no policies, and true.
 */
export function normalizeReleaseFeatures(features: Record<string, unknown> = {}): ReleaseFeatures {
  return {
    showAgentSetting: features.showAgentSetting === true,
    pluginPolicies: (features.pluginPolicies ?? {}) as ReleaseFeatures["pluginPolicies"],
    autoUpdate: features.autoUpdate !== false,
  };
}

export const RELEASE_FEATURES = normalizeReleaseFeatures(profile.features);
