import { type PluginUiEntry, pluginUiRegistry } from "#plugin-ui/registry.ts";

/** Behind the plug-in's id stand the entry and whatever it makes of the rest. */
export const PLUGIN_APP_ROUTE = "/apps/$pluginId/$";

/** The page that a route names, and what is left of the route for the page itself. */
export function findPluginApp(
  pluginId: string,
  splat = "",
): { entry?: PluginUiEntry<"appEntry">; subPath: string } {
  const [entryId = "", ...rest] = splat.split("/").filter(Boolean);
  return { entry: pluginUiRegistry.byKey("appEntry", `${pluginId}/${entryId}`), subPath: rest.join("/") };
}
