import { useEffect, useMemo, useRef } from "react";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import type { GlobalEvents } from "#service-api/events.ts";

/** Hands each plug-in's events to its screens. */
export function usePluginEventObservers() {
  const observers = pluginUiRegistry.list("eventObserver").map((observer) => ({
    pluginId: observer.pluginId,
    // biome-ignore lint/correctness/useHookAtTopLevel: the registry never changes, so each render calls the same hooks
    ...observer.useEventObserver(),
  }));
  const latest = useRef(observers);
  useEffect(() => {
    latest.current = observers;
  });
  return useMemo(
    () => ({
      dispatch({ pluginId, name, payload }: GlobalEvents["plugin_event"]) {
        latest.current.find((observer) => observer.pluginId === pluginId)?.onEvent({ name, payload });
      },
      reconnect() {
        for (const { onReconnect } of latest.current) onReconnect?.();
      },
    }),
    [],
  );
}
