/*
 * Sorts plug-ins into categories for display: the keys of a fixed list come first, in its order,
 * then the others in the order they first turn up.
 */
import type { PluginInfo } from "#service-api/plugins.ts";

const PLUGIN_CATEGORY_ORDER = ["platform", "science", "office", "collaboration", "developer"];

export interface PluginCategory {
  key: string;
  plugins: PluginInfo[];
}

/** Those that nobody here has heard of come last. */
export function groupPluginsByCategory(plugins: readonly PluginInfo[]): PluginCategory[] {
  const groups = Map.groupBy(plugins, ({ categoryKey }) => categoryKey);
  const known = PLUGIN_CATEGORY_ORDER.filter((key) => groups.has(key));
  // The Set drops the second appearance of the known keys: for office, x, science in the input,
  // known is science, office, and the result is science, office, x.
  return [...new Set([...known, ...groups.keys()])].map((key) => ({ key, plugins: groups.get(key) ?? [] }));
}
