export type PluginCapability = "cli" | "skill" | "specialist" | "mcp" | "model";

/** The event that tells of a change in a plug-in's record. */
export const PLUGIN_CHANGED = "changed";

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
  /** Skills that were left out, since the user has others of the same name. */
  skipped: { name: string }[];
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
