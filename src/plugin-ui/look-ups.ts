/*
 * Answers questions about plug-ins from the registry: which page a route means, and which plug-in
 * handles an artifact's address. The registry is read at each call and not when the module loads,
 * so what was filled in later is found too. A miss comes back as undefined or null, never as an
 * error.
 */
import { type PluginUiEntry, pluginUiRegistry } from "./registry.ts";

/** Where a plug-in's texts are: its keys `name` and `desc` stand for it everywhere. */
export function pluginNamespace(pluginId: string): string {
  return `plugin-${pluginId}`;
}

export function pluginAppRoute(pluginId: string, ...segments: string[]): string {
  return ["/apps", pluginId, ...segments].join("/");
}

export function pluginIdFromAppRoute(route: string): string | undefined {
  // "/apps/demo/main?x=1" gives "demo"; the id ends at a slash, a question mark or a hash.
  return /^\/apps\/([^/?#]+)/.exec(route)?.[1];
}

export function findAppEntryByRoute(path: string): PluginUiEntry<"appEntry"> | undefined {
  // "/apps/demo/main/7" looks up the key "demo/main"; what follows the entry is ignored.
  const [apps, pluginId, entryId] = path.split("/").filter(Boolean);
  return apps === "apps" ? pluginUiRegistry.byKey("appEntry", `${pluginId}/${entryId}`) : undefined;
}

export function appEntryTitleKey(path: string): string | null {
  return findAppEntryByRoute(path)?.titleKey ?? null;
}

export function appEntryIcon(path: string): PluginUiEntry<"appEntry">["icon"] | null {
  return findAppEntryByRoute(path)?.icon ?? null;
}

export function findArtifactUriHandler(uri: string): PluginUiEntry<"artifactUri"> | undefined {
  // If one scheme begins another, the earlier record wins.
  return pluginUiRegistry.list("artifactUri").find(({ scheme }) => uri.startsWith(scheme));
}

export function artifactUriHandlerOf(pluginId?: string): PluginUiEntry<"artifactUri"> | undefined {
  return pluginUiRegistry.list("artifactUri").find((handler) => handler.pluginId === pluginId);
}

export function resolveArtifactUri(uri: string): { pluginId: string; route: string } | null {
  const handler = findArtifactUriHandler(uri);
  const route = handler?.toRoute(uri);
  // A handler may refuse an address: without a route the answer is null, as without a handler.
  return handler && route ? { pluginId: handler.pluginId, route } : null;
}

/** Tells every plug-in in the composer that its conversation now exists. */
export function useOnConversationCreatedHooks(): (conversationId: string) => void {
  // biome-ignore lint/correctness/useHookAtTopLevel: the registry never changes, so each render calls the same hooks
  const callbacks = pluginUiRegistry.list("composerSlot").map((slot) => slot.useOnConversationCreated?.());
  return (conversationId) => {
    for (const tell of callbacks) tell?.(conversationId);
  };
}
