export type PluginCapability = "cli" | "skill" | "specialist" | "mcp" | "model";

/** The event that tells of a change in a plug-in's record. */
export const PLUGIN_CHANGED = "changed";

/** The event that tells of a change in the models that a plug-in brings. */
export const PLUGIN_MODELS_CHANGED = "models";

export interface PluginInfo {
  id: string;
  categoryKey: string;
  /** What it needs is on this machine. */
  installed: boolean;
  togglable: boolean;
  requiresAuth: boolean;
  configured: boolean;
  authorized: boolean;
  enabled: boolean;
  capabilities: PluginCapability[];
}

export interface PluginEnabled {
  /** False when the plug-in is on but its skills could not be installed. */
  bundleReady?: boolean;
  skipped: SkippedSkill[];
}

/** A skill that was left out, since the user has one of the same name. */
export interface SkippedSkill {
  name: string;
}

/** How far the set-up of a plug-in is that drives an outside program. */
export interface InstallStatus {
  bundleInstalled: boolean;
  /** For those that need a certain version of it. */
  versionOk?: boolean;
  currentVersion?: string;
  minVersion?: string;
  /** The program is there and doesn't tell its version. */
  versionProbeFailed?: boolean;
}

/** A model service that a plug-in has found on its platform. */
export interface PluginModelService {
  id: string;
  scopeId: string;
  name: string;
  projectName?: string;
  baseUrl: string;
  models: string[];
  status: "available" | "stopped";
  reasonKey?: string;
  enabled: boolean;
}

export interface PluginModelSnapshot {
  pluginId: string;
  fetchedAt?: number;
  lastError?: { messageKey: string };
  /** How many of the places that were asked didn't answer. */
  partialScopes?: { incomplete: number; total: number };
  services: PluginModelService[];
}

/** Agents at work hear of a change in a plug-in's models when their turns are over. */
export type PluginModelChange = PluginModelSnapshot & { busyAgents: string[] };
