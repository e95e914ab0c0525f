/*
 * Renders the registered tail components in the registry's order, each keyed by its plug-in's id.
 */
import { pluginUiRegistry } from "#plugin-ui/registry.ts";

/** What plug-ins add under a conversation. */
export function ConversationTail({ conversationId }: { conversationId: string }) {
  return pluginUiRegistry
    .list("conversationTail")
    .map(({ pluginId, Component }) => <Component key={pluginId} conversationId={conversationId} />);
}
