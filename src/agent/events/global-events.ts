/*
 * Subscribes to the service's global events and turns them into status updates and cache
 * invalidations. An event first goes through `applyGlobalEvent`, then to the plugin observers if
 * it is a plugin's, and last to the caller's `onEvent`, which therefore sees the statuses already
 * updated. When the stream opens, the known statuses are forgotten, the lists are marked stale and
 * the observers are told to reconnect. The connection store records whether the stream is
 * currently lost.
 */
import { type QueryClient, useQueryClient } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import { pluginModelsQueryKey } from "#plugin-ui/plugin-models.ts";
import { pluginsQueryKey } from "#plugin-ui/plugins.ts";
import { type AcpEvent, GLOBAL_EVENT_NAMES, type GlobalEvents } from "#service-api/events.ts";
import { PLUGIN_CHANGED, PLUGIN_MODELS_CHANGED } from "#service-api/plugins.ts";
import { useAcpApiClient } from "#service-client/client-context.ts";
import { refreshModels } from "#service-client/queries/models.ts";
import { acpQueryKeys, invalidateConversationLists } from "#service-client/queries/query-keys.ts";
import { useConversationStatusStore } from "../stores/conversation-status-store.ts";
import { useServiceConnectionStore } from "../stores/service-connection-store.ts";
import { usePluginEventObservers } from "./plugin-event-observers.ts";

/** Follows the service's events for as long as the component lives. One such component is enough for a window. */
export function useGlobalEvents(onEvent?: (event: AcpEvent) => void): void {
  const api = useAcpApiClient();
  const queryClient = useQueryClient();
  const observers = usePluginEventObservers();
  const latest = useRef(onEvent);
  // Without a dependency list this runs after each render, so the subscription below calls the
  // newest `onEvent` and needn't be rebuilt when the caller passes a new function.
  useEffect(() => {
    latest.current = onEvent;
  });
  // What `subscribeGlobalEvents` returns becomes the effect's cleanup, which React calls on
  // unmount and before subscribing anew for a changed dependency.
  useEffect(
    () =>
      api.subscribeGlobalEvents(
        (event) => {
          applyGlobalEvent(queryClient, event);
          if (event.name === GLOBAL_EVENT_NAMES.plugin)
            observers.dispatch(event.payload as GlobalEvents["plugin_event"]);
          latest.current?.(event);
        },
        () => {
          useServiceConnectionStore.setState({ isLost: false });
          refreshLists(queryClient);
          observers.reconnect();
        },
        () => useServiceConnectionStore.setState({ isLost: true }),
      ),
    [api, queryClient, observers],
  );
}

export function applyGlobalEvent(queryClient: QueryClient, { name, payload }: AcpEvent): void {
  if (name === GLOBAL_EVENT_NAMES.conversationStatusChanged) {
    const { conversationId, status } = payload as GlobalEvents["conversation_status_changed"];
    // Has to be read before `setStatus` overwrites it. Both entering and leaving a waiting status
    // change which conversations wait, while a step from running to idle leaves that list alone. A
    // conversation not seen before has no earlier status, hence the `?.` below.
    const before = useConversationStatusStore.getState().statusByConversation[conversationId];
    if ([before, status].some((each) => each?.startsWith("waiting"))) {
      void queryClient.invalidateQueries({ queryKey: acpQueryKeys.waitingConversations });
    }
    useConversationStatusStore.getState().setStatus(conversationId, status);
  }
  if (name === GLOBAL_EVENT_NAMES.conversationRenamed) {
    const { conversationId } = payload as GlobalEvents["conversation_renamed"];
    invalidateConversationLists(queryClient);
    void queryClient.invalidateQueries({ queryKey: acpQueryKeys.conversation(conversationId) });
  }
  if (name === GLOBAL_EVENT_NAMES.plugin) {
    const { pluginId, name: change } = payload as GlobalEvents["plugin_event"];
    if (change === PLUGIN_CHANGED) void queryClient.invalidateQueries({ queryKey: pluginsQueryKey });
    if (change === PLUGIN_MODELS_CHANGED) {
      void queryClient.invalidateQueries({ queryKey: pluginModelsQueryKey(pluginId) });
      void refreshModels(queryClient);
    }
  }
}

/** At every opening of the stream: nobody knows what happened before it. */
function refreshLists(queryClient: QueryClient): void {
  useConversationStatusStore.getState().forgetStatuses();
  invalidateConversationLists(queryClient);
  // Query keys match by their beginning, so the first one covers the queries of all single
  // conversations whose keys start with these two parts.
  for (const queryKey of [
    ["acp", "conversation"],
    acpQueryKeys.workspaces,
    acpQueryKeys.agents,
    pluginsQueryKey,
  ]) {
    void queryClient.invalidateQueries({ queryKey });
  }
  // The service may only have been away.
  void queryClient.invalidateQueries({ predicate: ({ state }) => state.status === "error" });
}
